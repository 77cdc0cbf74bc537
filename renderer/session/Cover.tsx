import { useState } from 'react';
import { sessionFileUrl } from '../../shared/mediaUrl';
import type { SessionListItem } from '../../shared/records';
import { SESSION_DRAG_MIME } from '../data/dragTypes';
import styles from './header.module.css';
import { PlayerToggleButton } from './PlayerToggleButton';
import type { PlayerToggle } from './usePlayerPlace';

/** The session's picture, to be dragged onto a folder. Without one it is a bound book with a label. */
export function Cover({
  item: { session, thumbnailPath, firstScreenshotPath },
  playerToggle,
}: {
  item: SessionListItem;
  /** Where the player is opened from here. */
  playerToggle: PlayerToggle | null;
}) {
  const [isDragged, setIsDragged] = useState(false);
  const path = thumbnailPath ?? firstScreenshotPath;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: "Move to folder" does the same by keyboard
    <div
      className={styles.cover}
      draggable
      data-dragged={isDragged || undefined}
      onDragStart={({ dataTransfer }) => {
        dataTransfer.setData(SESSION_DRAG_MIME, session.id);
        dataTransfer.setData('text/plain', session.title);
        dataTransfer.effectAllowed = 'move';
        setIsDragged(true);
      }}
      onDragEnd={() => setIsDragged(false)}
    >
      {path ? <img src={coverUrl(session.id, path)} alt="" draggable={false} /> : <ClothCover />}
      {playerToggle && <PlayerToggleButton toggle={playerToggle} className={styles.coverToggle} />}
    </div>
  );
}

/** Its path may end in "?v=" and the file's time, so that a new cover is loaded again. */
function coverUrl(sessionId: string, path: string): string {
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
