import { mkdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { sessionFileUrl } from '../../../shared/mediaUrl';
import { atomicWriteFile } from '../../core/files';
import { emitEvent } from '../../core/ipc';
import { SESSION_ID_RE } from '../../store/foundations';
import { rebuildTimeline, updateSessionRecord } from '../../store/sessionFolder';
import { readSessions } from '../../store/sessions';
import { sendCaptureCommand } from './captureWindow';
import { highestScreenshot, screenshotPath, screenshotsDir } from './screenshots';
import { readVideoManifest } from './video';

const SHORTEST_SEC = 1;
const MOST_FRAMES = 120;
const LAST_INDEX = 9_999_999;
/** Without a further frame. The capture window may be gone, or the video of a kind that it can't read. */
const PATIENCE_MS = 120_000;

interface Sampling {
  timer: NodeJS.Timeout;
  end: () => void;
}

const running = new Map<string, Sampling>();

/** Takes pictures from an imported video, at even distances. The capture window does the work. */
export async function sampleFrames(sessionId: string): Promise<void> {
  const segment = (await readVideoManifest(sessionId))?.segments[0];
  const videoSec = segment?.durationSec ?? 0;
  if (!segment || videoSec < SHORTEST_SEC) return;
  const { intervalSec, timestamps } = frameTimes(videoSec);
  const coveredSec = timestamps.length * intervalSec;
  if (coveredSec < videoSec) {
    console.error(`[import] video ${videoSec}s exceeds frame budget; sampled first ${coveredSec}s`);
  }
  await mkdir(screenshotsDir(sessionId), { recursive: true });
  const done = framesDone(sessionId);
  await sendCaptureCommand({
    kind: 'extractVideo',
    sessionId,
    videoUrl: sessionFileUrl(sessionId, `video/${basename(segment.file)}`),
    timestamps,
    maxWidth: 1280,
    jpegQuality: 70,
  });
  await done;
  const hasPictures = (await highestScreenshot(sessionId)) >= 0;
  await updateSessionRecord(sessionId, (session) => ({
    ...session,
    // Also without pictures: it says that they were looked for.
    screenshotIntervalSec: intervalSec,
    sources: hasPictures
      ? [...new Set([...session.sources, 'screenshots' as const])]
      : session.sources,
  }));
  rebuildTimeline(sessionId);
  emitEvent('sessions:changed', { sessionId });
}

/** Takes the pictures of imports that the program's end cut off. */
export async function sampleMissedFrames(): Promise<void> {
  for (const { session } of await readSessions()) {
    const { id, sources, screenshotIntervalSec } = session;
    const isImportedVideo = sources.includes('imported') && sources.includes('video');
    if (!isImportedVideo || screenshotIntervalSec !== undefined || running.has(id)) continue;
    await sampleFrames(id).catch((error) => console.error(`[import] ${id}: ${error}`));
  }
}

/** A frame every 15 to 60 s. */
export function frameTimes(videoSec: number): { intervalSec: number; timestamps: number[] } {
  const intervalSec = Math.min(60, Math.max(15, Math.ceil(videoSec / MOST_FRAMES)));
  const count = Math.min(MOST_FRAMES, Math.ceil(videoSec / intervalSec));
  return { intervalSec, timestamps: Array.from({ length: count }, (_, i) => i * intervalSec) };
}

/** What is no picture is left out; the sampling goes on without it. */
export async function writeImportedFrame(
  sessionId: string,
  index: number,
  jpeg: ArrayBuffer,
): Promise<void> {
  const [first, second] = new Uint8Array(jpeg);
  const isJpeg = jpeg.byteLength >= 3 && first === 0xff && second === 0xd8;
  const isIndex = Number.isInteger(index) && index >= 0 && index <= LAST_INDEX;
  if (!SESSION_ID_RE.test(sessionId) || !isIndex || !isJpeg) return;
  running.get(sessionId)?.timer.refresh();
  await atomicWriteFile(screenshotPath(sessionId, index), new Uint8Array(jpeg));
}

export function onImportFramesDone(sessionId: string): void {
  running.get(sessionId)?.end();
}

function framesDone(sessionId: string): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      running.delete(sessionId);
      resolve();
    };
    const timer = setTimeout(() => {
      console.error(`[import] frame extraction timed out for ${sessionId}`);
      end();
    }, PATIENCE_MS);
    running.set(sessionId, { timer, end });
  });
}
