import { BUILD } from '../../../shared/build';

/** A playlist is embedded under a word that looks like an id. */
const VIDEO_ID = /^(?!videoseries$)[\w-]{11}$/;
const { site, short, embed } = BUILD.videoHosts;

/** The id of the video that a pasted link leads to, or that was pasted itself. */
export function parseYoutubeVideoId(input: string): string | null {
  const text = input.trim();
  if (VIDEO_ID.test(text)) return text;
  const address = text.includes('://') ? text : `https://${text}`;
  if (!URL.canParse(address)) return null;
  const { hostname, pathname, searchParams } = new URL(address);
  const host = hostname.replace(/^(?:www|m)\./, '');
  if (host === short) return idOrNull(pathname.split('/')[1]);
  if (host !== site && host !== embed) return null;
  return (
    idOrNull(searchParams.get('v')) ??
    idOrNull(/^\/(?:shorts|live|embed)\/([^/]+)/.exec(pathname)?.[1])
  );
}

function idOrNull(text: string | null | undefined): string | null {
  return text && VIDEO_ID.test(text) ? text : null;
}

/** The address of the player that a page may embed. */
export function youtubeEmbedUrl(videoId: string, startSec = 0): string {
  const start = startSec > 0 ? `&start=${Math.floor(startSec)}` : '';
  return `https://www.${embed}/embed/${videoId}?autoplay=1&rel=0${start}`;
}
