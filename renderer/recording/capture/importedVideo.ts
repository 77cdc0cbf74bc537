import type { EventPayload } from '../../../shared/events';
import { invoke } from '../../data/bridge';
import { encode } from './pictures';

type ExtractVideoCommand = Extract<EventPayload<'capture:command'>, { kind: 'extractVideo' }>;

const METADATA_WITHIN_MS = 20_000;
const SEEK_WITHIN_MS = 10_000;
/** There may be no picture at the very end. */
const BEFORE_END_SEC = 0.05;

/** Turns an imported video into pictures. It has nothing to do with a recording in the same window. */
export async function handleExtractVideo(command: ExtractVideoCommand): Promise<void> {
  const { sessionId, videoUrl, timestamps, maxWidth, jpegQuality } = command;
  const video = document.createElement('video');
  const canvas = document.createElement('canvas');
  try {
    Object.assign(video, { muted: true, playsInline: true, preload: 'metadata' });
    video.crossOrigin = 'anonymous'; // else its frames may not be read
    const loaded = waitForEvent(video, 'loadedmetadata', METADATA_WITHIN_MS);
    video.src = videoUrl;
    await loaded;
    for (const [index, atSec] of timestamps.entries()) {
      try {
        await seekVideo(video, atSec);
        const jpeg = await grabVideoFrame(video, canvas, maxWidth, jpegQuality);
        if (jpeg) await invoke('import:videoFrame', { sessionId, index, jpeg });
      } catch {
        // One picture less; the others are worth having.
      }
    }
  } catch (error) {
    console.error('[capture] imported-video extraction failed:', error);
  } finally {
    video.removeAttribute('src');
    video.load(); // lets go of the file and the decoder
    invoke('import:videoFramesDone', { sessionId }).catch(() => {});
  }
}

export function waitForEvent(
  element: HTMLMediaElement,
  name: string,
  timeoutMs: number,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const listening = new AbortController();
    const settle = (fault?: string) => {
      listening.abort();
      clearTimeout(timer);
      if (fault) reject(new Error(`video ${name} ${fault}`));
      else resolve();
    };
    const timer = setTimeout(() => settle('timeout'), timeoutMs);
    const { signal } = listening;
    element.addEventListener(name, () => settle(), { signal });
    element.addEventListener('error', () => settle('failed'), { signal });
  });
}

export async function seekVideo(video: HTMLVideoElement, atSec: number): Promise<void> {
  const durationSec = Number.isFinite(video.duration) ? video.duration : atSec + 1;
  const target = Math.max(0, Math.min(atSec, durationSec - BEFORE_END_SEC));
  const hasFrame = video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;
  if (hasFrame && Math.abs(video.currentTime - target) <= 0.01) return;
  const seeked = waitForEvent(video, 'seeked', SEEK_WITHIN_MS);
  video.currentTime = target;
  await seeked;
}

/** Null when there is nothing to see. Pictures are made smaller, never larger. */
async function grabVideoFrame(
  video: HTMLVideoElement,
  canvas: HTMLCanvasElement,
  maxWidth: number,
  jpegQuality: number,
): Promise<ArrayBuffer | null> {
  const { videoWidth, videoHeight } = video;
  if (videoWidth < 1 || videoHeight < 1) return null;
  const scale = Math.min(1, maxWidth / videoWidth);
  const width = Math.max(1, Math.round(videoWidth * scale));
  const height = Math.max(1, Math.round(videoHeight * scale));
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) return null;
  context.drawImage(video, 0, 0, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  return encode({ data, width, height }, maxWidth, jpegQuality);
}
