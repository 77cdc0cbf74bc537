import { useEffect, useState } from 'react';
import { sessionFileUrl } from '../../shared/mediaUrl';
import type { SessionListItem } from '../../shared/records';

/** A session's cover or its first picture; without one it is a bound book with a label. */
export function SessionPicture({
  item: { session, thumbnailPath, firstScreenshotPath },
}: {
  item: Pick<SessionListItem, 'session' | 'thumbnailPath' | 'firstScreenshotPath'>;
}) {
  const path = thumbnailPath ?? firstScreenshotPath;
  const [isBroken, setIsBroken] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new picture gets its own try
  useEffect(() => setIsBroken(false), [path]);
  if (!path || isBroken) return <ClothCover />;
  return (
    <img
      src={pictureUrl(session.id, path)}
      alt=""
      loading="lazy"
      draggable={false}
      onError={() => setIsBroken(true)}
    />
  );
}

/** Its path may end in "?v=" and the file's time, so that a new cover is loaded again. */
function pictureUrl(sessionId: string, path: string): string {
  const [file = '', version] = path.split('?');
  return sessionFileUrl(sessionId, file) + (version ? `?${version}` : '');
}

function ClothCover() {
  return (
    <svg viewBox="0 0 320 180" aria-hidden="true">
      <path fill="#2f5d5b" d="M0 0h320v180H0z" />
      <path fill="#284f4d" d="M0 0h44v180H0z" />
      <path stroke="#e9a6d6" strokeWidth="3" d="M44 0v180" />
      <rect x="92" y="44" width="180" height="74" rx="4" fill="#f7f1e6" />
      <path
        stroke="#2f5d5b"
        strokeWidth="6"
        strokeLinecap="round"
        opacity=".75"
        d="M110 70h112M110 90h144"
      />
    </svg>
  );
}
