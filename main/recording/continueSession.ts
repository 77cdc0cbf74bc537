import { mkdir, open } from 'node:fs/promises';
import { join } from 'node:path';
import type { ChannelReply } from '../../shared/contracts';
import { Session, type SessionSource } from '../../shared/session';
import { CaptureQuality } from '../../shared/settings';
import { mustExist, readJson, sessionDir } from '../store/foundations';
import { rebuildTimeline, type Track, trackDir, updateSessionRecord } from '../store/sessionFolder';
import { assertNotInUse } from '../store/sessionUse';
import { type ActiveRecording, getActiveRecording } from './activeRecording';
import { resolveScreenSource } from './capture/captureSources';
import { highestScreenshot } from './capture/screenshots';
import { finishVideo, readVideoManifest, startVideo } from './capture/video';
import { captureRecord, closeLastPause, inOrder, startedReply, takeUp } from './lifecycle';
import { restingClock } from './recordingClock';
import { startSources } from './recordingSources';
import { recoverSession } from './recover';
import { chunkPath, listChunks, nextChunkIndex } from './sound/chunks';
import { systemAudioSupported } from './sound/systemAudio';
import { SAMPLE_RATE, wavHeader, wavSeconds } from './sound/wav';

interface Overrides {
  /** Empty: the first screen. Absent: the source of before. */
  screenshotSourceId?: string;
  cameraDeviceId?: string;
}

/** A microphone track may end this much before the recording without being filled up. */
const LAG_ALLOWED_SEC = 0.5;

/** Records more into a session that has ended: its media go on where they stopped. */
export function continueSession(
  sessionId: string,
  overrides: Overrides,
): Promise<ChannelReply<'recording:continueSession'>> {
  return inOrder(async () => {
    const path = sessionDir(sessionId);
    if (getActiveRecording()) throw new Error('another recording is already in progress');
    assertNotInUse(sessionId, 'transcription');
    await recoverSession(sessionId).catch(() => {});
    const read = await readJson(join(path, 'session.json'), Session);
    const before = read.state === 'ok' ? read.value : mustExist(read.state, read.reason);

    const recording = await continuedRecording(before, path, overrides);
    const recordedBeforeSec = await recordedLength(before);
    const pauses = pausesUntilNow(before, recordedBeforeSec);
    recording.clock = restingClock({
      recordedSec: recordedBeforeSec,
      pausedSec: totalSec(pauses),
    });
    await updateSessionRecord(sessionId, (session) => ({
      ...session,
      status: 'recording',
      endedAt: undefined,
      sources: recording.withMic ? withSource(session.sources, 'mic') : session.sources,
      pauses: pauses.length > 0 ? pauses : undefined,
      capture: recording.frames || recording.video ? captureRecord(recording) : session.capture,
    }));
    try {
      if (recording.withMic) {
        await mkdir(trackDir(sessionId, 'mic'), { recursive: true });
        await fillUpMicrophone(sessionId, recordedBeforeSec);
      }
      if (recording.video) await startVideo(sessionId);
      await startSources(recording);
    } catch (error) {
      if (recording.video) await finishVideo(sessionId).catch(() => {});
      // Only what was changed above: somebody may have edited the title meanwhile.
      const { status, endedAt, sources, pauses, capture } = before;
      await updateSessionRecord(sessionId, (session) => ({
        ...session,
        ...{ status, endedAt, sources, pauses, capture },
      }));
      throw error;
    }
    takeUp(recording);
    rebuildTimeline(sessionId);
    return {
      ...startedReply(recording),
      withMic: recording.withMic,
      micNextIndex: await nextChunkIndex(sessionId, 'mic'),
    };
  });
}

async function continuedRecording(
  session: Session,
  path: string,
  overrides: Overrides,
): Promise<ActiveRecording> {
  const has = (source: SessionSource) => session.sources.includes(source);
  // The pictures of an imported file came with it; there is nothing to take more of.
  const isImported = has('imported');
  const systemAudio = has('system-audio') && (await systemAudioSupported());
  const frames = !isImported && has('screenshots');
  const video = !isImported && has('video');
  const hasSound = isImported && (await listChunks(session.id, 'mic')).length > 0;
  const withMic = has('mic') || (hasSound && !systemAudio);
  if (!withMic && !systemAudio && !frames && !video) {
    throw new Error('this session has no recording to continue');
  }
  const { capture } = session;
  const camera = capture?.sourceKind === 'camera';
  const sourceId = camera ? null : await sourceToContinue(capture, overrides.screenshotSourceId);
  const stored = (capture?.sourcePinned && capture.sourceId) || null;
  return {
    sessionId: session.id,
    path,
    clock: restingClock(),
    withMic,
    systemAudio,
    appAudio: session.appAudio ?? false,
    frames,
    video,
    camera,
    sourceId,
    lastSource: null,
    cameraDeviceId: overrides.cameraDeviceId || capture?.cameraDeviceId || null,
    maxWidth: capture?.maxWidth ?? null,
    intervalSec: session.screenshotIntervalSec ?? 1,
    // A part of one source says nothing about another; that of a window was a lecture's player, which is gone.
    crop: sourceId?.startsWith('screen:') && sourceId === stored ? (capture?.crop ?? null) : null,
    quality: CaptureQuality.safeParse(capture?.quality).data ?? 'detailed',
    language: null,
    autoStopSec: 0,
    afterStop: null,
    continued: true,
  };
}

/** Null for the first screen, which also stands in for a window that has been closed. */
async function sourceToContinue(
  capture: Session['capture'],
  asked: string | undefined,
): Promise<string | null> {
  const sourceId = asked ?? (capture?.sourcePinned ? capture.sourceId : null);
  if (!sourceId) return null;
  return resolveScreenSource(sourceId).then(
    ({ id }) => id,
    () => null,
  );
}

/** How far the media reach in recorded time. */
async function recordedLength(session: Session): Promise<number> {
  const { id, screenshotIntervalSec = 1 } = session;
  const manifest = await readVideoManifest(id).catch(() => null);
  const segment = manifest?.segments.at(-1);
  const playsSec = Math.max(
    await trackLength(id, 'mic'),
    await trackLength(id, 'system'),
    segment ? segment.startSec + (segment.durationSec ?? 0) : 0,
  );
  const picturesSec = (await highestScreenshot(id)) * screenshotIntervalSec;
  // Pictures alone don't tell: of those that look the same only the first is kept.
  return Math.max(playsSec, picturesSec, playsSec > 0 ? 0 : lengthByRecord(session));
}

function lengthByRecord({ startedAt, endedAt, pauses = [] }: Session): number {
  if (!endedAt) return 0;
  return (Date.parse(endedAt) - Date.parse(startedAt)) / 1000 - totalSec(pauses);
}

async function trackLength(sessionId: string, track: Track): Promise<number> {
  const last = (await listChunks(sessionId, track)).at(-1);
  return last ? last.startSec + wavSeconds(last.bytes) : 0;
}

type Pauses = NonNullable<Session['pauses']>;

/** The time since the end becomes a pause like any other. */
function pausesUntilNow({ startedAt, pauses = [] }: Session, recordedSec: number): Pauses {
  const nowSec = Math.max(0, Date.now() - Date.parse(startedAt)) / 1000;
  if (pauses.some((pause) => pause.resumedAtSec === undefined)) {
    return closeLastPause(pauses, nowSec);
  }
  const pausedAtSec = recordedSec + totalSec(pauses);
  return pausedAtSec < nowSec ? [...pauses, { pausedAtSec, resumedAtSec: nowSec }] : pauses;
}

function totalSec(pauses: Pauses): number {
  return pauses.reduce(
    (sum, { pausedAtSec, resumedAtSec = pausedAtSec }) => sum + resumedAtSec - pausedAtSec,
    0,
  );
}

function withSource(sources: SessionSource[], source: SessionSource): SessionSource[] {
  return sources.includes(source) ? sources : [...sources, source];
}

/** After a crash the sound may end before the pictures; what is said next must not slide forward. */
async function fillUpMicrophone(sessionId: string, recordedSec: number): Promise<void> {
  const lagSec = recordedSec - (await trackLength(sessionId, 'mic'));
  if (lagSec <= LAG_ALLOWED_SEC) return;
  const bytes = 2 * Math.round(lagSec * SAMPLE_RATE);
  const path = chunkPath(sessionId, 'mic', await nextChunkIndex(sessionId, 'mic'));
  const file = await open(path, 'w');
  try {
    await file.write(wavHeader(bytes));
    await file.truncate(wavHeader(0).length + bytes); // reads as zeros
  } finally {
    await file.close();
  }
}
