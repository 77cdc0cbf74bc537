import { mkdir, rm } from 'node:fs/promises';
import type { EventPayload } from '../../../shared/events';
import { CAPTURE_QUALITY_PRESETS } from '../../../shared/settings';
import { atomicWriteFile } from '../../core/files';
import { emitEvent } from '../../core/ipc';
import { captureLog } from '../../store/sessions';
import type { ActiveRecording } from '../activeRecording';
import { recordedSec, runClock } from '../recordingClock';
import { type ResolvedSource, resolveScreenSource } from './captureSources';
import { sendCaptureCommand } from './captureWindow';
import { type Fingerprint, isNearDuplicate, scoreFrame } from './nearDuplicates';
import { highestScreenshot, screenshotPath, screenshotsDir } from './screenshots';
import { forgetRecorders, nextVideoSegment, noteVideoStop } from './video';

type Prompt = EventPayload<'recording:captureFallbackPending'>;

/** The pictures and video of a recording, from its start or resume to the next pause or stop. */
interface CaptureRun {
  recording: ActiveRecording;
  source: ResolvedSource;
  /** Frames are taken in one after another. */
  frames: Promise<unknown>;
  lastKept: Fingerprint | null;
  lastKeptMs: number;
  lastSwitchMs: number;
  /** The source that the last switch replaced; its loss may be reported late. */
  replacedName: string | null;
  prompt: 'lost' | 'recovered' | 'sharing' | null;
  sharingShown: boolean;
  /** The user wants to hear no more of lost sources, until a picture is kept again. */
  suppressed: boolean;
}

const TIMESLICE_MS = 3000;
const FULL_WIDTH = 7680;
const DEFAULT_WIDTH = 1600;
const UNCHANGED_MS = 6000;
const LAST_INDEX = 9_999_999;

let run: CaptureRun | null = null;
/** The highest picture number that came, also of pictures that were deleted as duplicates. */
let received = { sessionId: '', index: -1 };

/** Runs the recording's clock when nothing is left to wait for. */
export async function startCapture(
  recording: ActiveRecording,
  source: ResolvedSource,
): Promise<void> {
  if (run) throw new Error('screenshots already running');
  const now = Date.now();
  recording.lastSource = source;
  run = {
    recording,
    source,
    frames: Promise.resolve(),
    lastKept: null,
    lastKeptMs: now,
    lastSwitchMs: now,
    replacedName: null,
    prompt: null,
    sharingShown: false,
    suppressed: false,
  };
  try {
    if (recording.frames) await mkdir(screenshotsDir(recording.sessionId), { recursive: true });
    const numbers = await freeNumbers(recording);
    runClock(recording.clock);
    await sendStart(run, numbers);
  } catch (error) {
    run = null;
    throw error;
  }
}

/** Settles when the pictures that came are dealt with. */
export async function stopCapture(): Promise<void> {
  const ended = run;
  if (!ended) return;
  clearPrompt(ended);
  run = null;
  endSegment(ended);
  const { sessionId } = ended.recording;
  await sendCaptureCommand({ kind: 'stop', sessionId });
  await ended.frames;
}

/** The capture window's page has crashed and is there again: it begins anew where the clock is now. */
export async function restartCapture(): Promise<void> {
  forgetRecorders();
  if (run) await sendStart(run, await freeNumbers(run.recording));
}

// ---- Pictures

type Decision = 'keep' | 'drop' | 'ignored';

/** Stores a picture, unless it shows the same as the one before. */
export async function onCaptureFrame(
  sessionId: string,
  index: number,
  jpeg: ArrayBuffer,
): Promise<Decision> {
  const current = runOf(sessionId);
  if (!current) return 'ignored';
  const fault = faultOf(index, new Uint8Array(jpeg));
  if (fault) {
    console.error(`[screenshots] rejecting invalid frame: ${fault}`);
    return 'ignored';
  }
  received = { sessionId, index: Math.max(index, highestReceived(sessionId)) };
  const decision = current.frames.then(() => takeFrame(current, index, new Uint8Array(jpeg)));
  current.frames = decision.catch(() => {});
  return decision;
}

async function takeFrame(current: CaptureRun, index: number, jpeg: Uint8Array): Promise<Decision> {
  const path = screenshotPath(current.recording.sessionId, index);
  await atomicWriteFile(path, jpeg, { flush: false });
  const { dedup } = CAPTURE_QUALITY_PRESETS[current.recording.quality];
  if (dedup) {
    const score = await scoreFrame(jpeg).catch(() => null);
    if (score && current.lastKept && isNearDuplicate(score, current.lastKept, dedup)) {
      await rm(path, { force: true });
      noticeUnchanged(current);
      return 'drop';
    }
    current.lastKept = score;
  }
  current.lastKeptMs = Date.now();
  current.suppressed = false;
  if (current.prompt !== 'recovered') clearPrompt(current);
  return 'keep';
}

function faultOf(index: number, jpeg: Uint8Array): string | null {
  if (!Number.isInteger(index) || index < 0 || index > LAST_INDEX) return `index ${index}`;
  const isJpeg =
    jpeg.length > 4 &&
    jpeg[0] === 0xff &&
    jpeg[1] === 0xd8 &&
    jpeg.at(-2) === 0xff &&
    jpeg.at(-1) === 0xd9;
  return isJpeg ? null : 'not a whole JPEG picture';
}

// ---- Sources

/** A chosen source that is gone gives way to the full screen; any other loss is a question. */
export async function onCaptureSourceLost(
  sessionId: string,
  sourceName: string | null,
): Promise<void> {
  const current = runOf(sessionId);
  if (!current) return;
  const { source } = current;
  const name = sourceName ?? source.name;
  if (name === current.replacedName && name !== source.name) return;
  endSegment(current);
  if (current.suppressed) {
    captureLog(sessionId, `loss of "${name}" left alone`);
    return;
  }
  // Around a lecture that is played inside Orbelo, the screen shows no lecture.
  if (source.pinned && !current.recording.appAudio) {
    const screen = await resolveScreenSource(null).catch(() => null);
    if (run !== current || current.source !== source) return;
    if (screen) {
      takeSource(current, screen);
      current.recording.sourceId = null;
      showPrompt(current, 'recovered', source, `${name} closed — capturing full screen instead`);
      await sendSource(current, FULL_WIDTH);
      return;
    }
  }
  if (current.prompt !== 'lost') showPrompt(current, 'lost', source, 'the capture source ended');
}

export async function switchScreenshotSource(
  sourceId: string | null,
): Promise<{ ok: boolean; sourceId: string | null; reason?: string }> {
  const current = run;
  if (!current) return { ok: false, sourceId: null, reason: 'no active recording' };
  if (current.source.kind === 'camera') {
    const reason = 'camera recording has no source picker';
    return { ok: false, sourceId: current.source.id, reason };
  }
  let source: ResolvedSource;
  try {
    source = await resolveScreenSource(sourceId);
  } catch (error) {
    return { ok: false, sourceId: null, reason: String(error) };
  }
  if (run !== current) return { ok: false, sourceId: null, reason: 'no active recording' };
  takeSource(current, source);
  current.recording.sourceId = source.pinned ? source.id : null;
  current.suppressed = false;
  current.sharingShown = false;
  clearPrompt(current);
  await sendSource(current);
  return { ok: true, sourceId: source.id };
}

/** The user leaves a lost source as it is. */
export function cancelPendingCaptureFallback(): { ok: boolean; reason?: string } {
  if (!run) return { ok: false, reason: 'no active recording' };
  clearPrompt(run);
  run.suppressed = true;
  return { ok: true };
}

function endSegment({ recording }: CaptureRun): void {
  noteVideoStop(recording.sessionId, recordedSec(recording.clock));
}

function takeSource(current: CaptureRun, source: ResolvedSource): void {
  endSegment(current);
  current.replacedName = current.source.name;
  current.source = source;
  current.recording.lastSource = source;
  current.lastSwitchMs = Date.now();
  // It was a part of the old source.
  current.recording.crop = null;
}

/** Someone who shares a window in a meeting often looks at another one than the recorded. */
function noticeUnchanged(current: CaptureRun): void {
  const { source, lastKeptMs, lastSwitchMs, sharingShown, suppressed } = current;
  const unchangedMs = Date.now() - Math.max(lastKeptMs, lastSwitchMs);
  // On a screen, a page that is read for a while is no sign of anything.
  const isWindow = source.pinned && source.id.startsWith('window:');
  if (!isWindow || sharingShown || suppressed || unchangedMs <= UNCHANGED_MS) return;
  current.sharingShown = true;
  showPrompt(current, 'sharing', source, `${source.name} stopped changing`);
}

function showPrompt(
  current: CaptureRun,
  prompt: NonNullable<CaptureRun['prompt']>,
  source: ResolvedSource,
  reason: string,
): void {
  current.prompt = prompt;
  emitPrompt(current, {
    active: true,
    sourceId: source.id,
    sourceName: source.name,
    reason,
    ...(prompt === 'recovered' && { recovered: true }),
    ...(prompt === 'sharing' && { sharing: true }),
  });
}

function clearPrompt(current: CaptureRun): void {
  if (!current.prompt) return;
  current.prompt = null;
  emitPrompt(current, { active: false, sourceId: null, sourceName: null, reason: null });
}

function emitPrompt(current: CaptureRun, prompt: Omit<Prompt, 'sessionId' | 'deadlineMs'>): void {
  const { sessionId } = current.recording;
  emitEvent('recording:captureFallbackPending', { ...prompt, sessionId, deadlineMs: null });
}

// ---- Commands

interface FreeNumbers {
  picture: number;
  segment: number;
}

async function freeNumbers({ sessionId, video }: ActiveRecording): Promise<FreeNumbers> {
  const highest = Math.max(await highestScreenshot(sessionId), highestReceived(sessionId));
  return { picture: highest + 1, segment: video ? await nextVideoSegment(sessionId) : 0 };
}

function sendStart({ recording, source }: CaptureRun, free: FreeNumbers): Promise<void> {
  const { sessionId, intervalSec } = recording;
  const sec = recordedSec(recording.clock);
  return sendCaptureCommand({
    kind: 'start',
    sessionId,
    sourceId: source.id,
    sourceName: source.name,
    sourceKind: source.kind,
    // Times are measured from here, so they leave the pauses out, as the sound does.
    sessionStartMs: Math.round(Date.now() - sec * 1000),
    maxWidth: pictureWidth(recording),
    intervalMs: Math.round(intervalSec * 1000),
    jpegQuality: CAPTURE_QUALITY_PRESETS[recording.quality].jpegQuality,
    startIndex: Math.max(free.picture, Math.round(sec / intervalSec)),
    crop: source.kind === 'camera' ? null : usableCrop(recording.crop),
    video: {
      enabled: recording.video,
      timesliceMs: TIMESLICE_MS,
      startSeg: free.segment,
    },
    frames: { enabled: recording.frames },
  });
}

function sendSource({ recording, source }: CaptureRun, maxWidth?: number): Promise<void> {
  return sendCaptureCommand({
    kind: 'setSource',
    sessionId: recording.sessionId,
    sourceId: source.id,
    sourceName: source.name,
    sourceKind: source.kind,
    ...(maxWidth && { maxWidth }),
  });
}

function pictureWidth({ maxWidth, quality }: ActiveRecording): number {
  const width = maxWidth ?? CAPTURE_QUALITY_PRESETS[quality].maxWidth;
  return width < 320 ? DEFAULT_WIDTH : Math.min(FULL_WIDTH, width);
}

function usableCrop(crop: ActiveRecording['crop']): ActiveRecording['crop'] {
  if (!crop) return null;
  const within = (value: number, most: number) => Math.min(most, Math.max(0, value));
  const [x, y] = [within(crop.x, 1), within(crop.y, 1)];
  const [width, height] = [within(crop.width, 1 - x), within(crop.height, 1 - y)];
  return width < 0.01 || height < 0.01 ? null : { x, y, width, height };
}

function runOf(sessionId: string): CaptureRun | null {
  return run?.recording.sessionId === sessionId ? run : null;
}

function highestReceived(sessionId: string): number {
  return received.sessionId === sessionId ? received.index : -1;
}
