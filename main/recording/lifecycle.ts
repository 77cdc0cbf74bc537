import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { platform } from '../../platform';
import type { ChannelReply, ChannelRequest } from '../../shared/contracts';
import { SCHEMA_VERSION, type Session, type SessionSource } from '../../shared/session';
import { serializeSessionFile } from '../../shared/sessionFiles';
import type { Settings } from '../../shared/settings';
import { atomicWriteFile } from '../core/files';
import { getSettings, patchSettings } from '../core/settings';
import { sessionDir } from '../store/foundations';
import {
  newSessionId,
  rebuildTimeline,
  trackDir,
  updateSessionRecord,
} from '../store/sessionFolder';
import { endUse } from '../store/sessionUse';
import { type ActiveRecording, getActiveRecording, setActiveRecording } from './activeRecording';
import { finishVideo, startVideo } from './capture/video';
import { pauseClock, recordedSec, restingClock, secInRecord } from './recordingClock';
import { logged, startSources, stopSources } from './recordingSources';
import { askForPipeline, endWatches, startWatches } from './recordingWatches';
import { systemAudioSupported } from './sound/systemAudio';
import { drainLive, startLive } from './transcription/liveTranscription';

export type StartOptions = Omit<ChannelRequest<'recording:startSession'>, 'title'>;
type Ended = ChannelReply<'recording:endSession'>;
export type Started = ChannelReply<'recording:startSession'>;

let lastStep: Promise<unknown> = Promise.resolve();

/** A stop that comes while a start is under way ends what was started. No step may call another. */
export function inOrder<T>(step: () => Promise<T>): Promise<T> {
  const done = lastStep.then(step);
  lastStep = done.catch(() => {});
  return done;
}

export function startSession(title: string, options: StartOptions): Promise<Started> {
  return inOrder(async () => {
    const recording = await newRecording(options);
    const sources = sourcesOf(recording);
    if (sources.length === 0) {
      throw new Error('select at least one source (mic, system audio, or screenshots)');
    }
    // The windows refuse a second start, so this one has lost its window.
    const orphan = getActiveRecording();
    if (orphan) {
      await finishRecording(orphan.sessionId).catch(logged('recording before this one'));
      askForPipeline(orphan);
    }

    const { sessionId, path } = recording;
    await mkdir(recording.withMic ? trackDir(sessionId, 'mic') : path, { recursive: true });
    try {
      const record = sessionRecord(title, recording, sources, options);
      const text = serializeSessionFile('session.json', record);
      await atomicWriteFile(join(path, 'session.json'), text);
      if (recording.video) await startVideo(sessionId);
      await startSources(recording);
    } catch (error) {
      if (recording.video) await finishVideo(sessionId).catch(() => {});
      await rm(path, { recursive: true, force: true });
      throw error;
    }
    takeUp(recording);
    void correctStart(recording); // the window's microphone begins with the reply
    patchSettings(choicesToRemember(options, recording)).catch(() => {});
    return startedReply(recording);
  });
}

/** From now on it is the recording that runs. */
export function takeUp(recording: ActiveRecording): void {
  const { sessionId, withMic, language } = recording;
  unwrittenEnds.delete(sessionId);
  setActiveRecording(recording);
  startWatches(recording, () => endSession(sessionId));
  if (!withMic) return;
  getSettings().then(({ enableLiveTranscribe }) => {
    const isStillActive = getActiveRecording() === recording;
    if (enableLiveTranscribe !== false && isStillActive) {
      return startLive(sessionId, language ?? undefined);
    }
  });
}

export function pauseSession(sessionId: string): Promise<void> {
  return inOrder(async () => {
    const recording = requireActive(sessionId);
    const { clock } = recording;
    if (clock.pausedSinceMs !== null) return;
    await stopSources();
    pauseClock(clock);
    const pausedAtSec = secInRecord(clock);
    await writeDown(sessionId, (session) => ({
      ...session,
      status: 'paused',
      pauses: [...(session.pauses ?? []), { pausedAtSec }],
    }));
    rebuildTimeline(sessionId);
  });
}

export function resumeSession(sessionId: string): Promise<void> {
  return inOrder(async () => {
    const recording = requireActive(sessionId);
    const paused = { ...recording.clock };
    if (paused.pausedSinceMs === null) return;
    try {
      await startSources(recording);
    } catch (error) {
      recording.clock = paused;
      throw error;
    }
    const resumedAtSec = (paused.recordedMs + recording.clock.pausedMs) / 1000;
    await writeDown(sessionId, (session) => ({
      ...session,
      status: 'recording',
      pauses: closeLastPause(session.pauses ?? [], resumedAtSec),
    }));
    rebuildTimeline(sessionId);
  });
}

/**
 * The sources have stopped or run again already: a failure, as on a full disk, would only leave the
 * window's microphone out of step with them.
 */
async function writeDown(
  sessionId: string,
  change: (session: Session) => Session | undefined,
): Promise<void> {
  await updateSessionRecord(sessionId, change).catch((error) =>
    console.error(`[recording] could not write to the session's record: ${error}`),
  );
}

export function endSession(sessionId: string): Promise<Ended> {
  return inOrder(() => finishRecording(sessionId));
}

/** Ends that couldn't be written down, as on a full disk: the next stop of the session counts from there. */
const unwrittenEnds = new Map<string, string>();

async function finishRecording(sessionId: string): Promise<Ended> {
  const path = sessionDir(sessionId);
  const endedAt = unwrittenEnds.get(sessionId) ?? new Date().toISOString();
  unwrittenEnds.set(sessionId, endedAt);
  const active = getActiveRecording();
  const isActive = active?.sessionId === sessionId;
  let videoMissing = false;
  if (isActive) endWatches();
  // Another session's recording goes on undisturbed.
  if (isActive || !active) {
    await stopSources();
    const [hasVideo] = await Promise.all([
      finishVideo(sessionId).catch(logged('video')),
      drainLive(sessionId).catch(logged('live transcription')),
    ]);
    videoMissing = hasVideo === false;
  }
  // Another run follows this recording, and must find the way free.
  if (isActive && (active.afterStop?.transcribe || active.continued)) {
    await endUse(sessionId, 'transcription');
  }
  try {
    await updateSessionRecord(sessionId, (session) => {
      const isOpen = isActive || session.status === 'recording' || session.status === 'paused';
      const sources = session.sources.filter((source) => !videoMissing || source !== 'video');
      return isOpen ? { ...session, sources, status: 'ready', endedAt } : undefined;
    });
    unwrittenEnds.delete(sessionId);
  } finally {
    rebuildTimeline(sessionId);
    // Nothing runs any more, whatever became of the record.
    if (isActive) setActiveRecording(null);
  }
  return { path, ...(videoMissing && { videoMissing }) };
}

function requireActive(sessionId: string): ActiveRecording {
  sessionDir(sessionId); // refuses a bad id
  const recording = getActiveRecording();
  if (recording?.sessionId !== sessionId) {
    throw new Error('no active recording for this session');
  }
  return recording;
}

/** The record was written before the wait for a page or a permission, which isn't recorded time. */
function correctStart({ sessionId, clock }: ActiveRecording): Promise<void> {
  const startedAt = new Date(Date.now() - Math.round(recordedSec(clock) * 1000)).toISOString();
  return writeDown(sessionId, (session) =>
    session.startedAt === startedAt ? undefined : { ...session, startedAt },
  );
}

type Pauses = NonNullable<Session['pauses']>;

export function closeLastPause(pauses: Pauses, resumedAtSec: number): Pauses {
  const open = pauses.findLastIndex((pause) => pause.resumedAtSec === undefined);
  return pauses.map((pause, i) => (i === open ? { ...pause, resumedAtSec } : pause));
}

async function newRecording(options: StartOptions): Promise<ActiveRecording> {
  const sessionId = newSessionId();
  const frames = Boolean(options.withScreenshots || options.withCamera);
  const intervalSec = options.screenshotIntervalSec ?? 1;
  return {
    sessionId,
    path: sessionDir(sessionId),
    clock: restingClock(),
    withMic: options.withMic !== false,
    systemAudio: Boolean(options.withSystemAudio) && (await systemAudioSupported()),
    appAudio: Boolean(options.captureAppAudio),
    frames,
    video: Boolean(options.withVideo),
    camera: Boolean(options.withCamera),
    sourceId: options.screenshotSourceId || null,
    lastSource: null,
    cameraDeviceId: options.cameraDeviceId || null,
    maxWidth: options.screenshotMaxWidth ?? null,
    intervalSec: Math.min(60, Math.max(0.2, intervalSec)),
    crop: options.screenshotCrop ?? null,
    quality: options.captureQuality ?? 'detailed',
    language: options.language ?? null,
    autoStopSec: options.autoStopSec ?? 0,
    afterStop: options.afterStop ?? null,
    continued: false,
  };
}

function sourcesOf({ withMic, systemAudio, frames, video }: ActiveRecording): SessionSource[] {
  const sources: SessionSource[] = [];
  if (withMic) sources.push('mic');
  if (systemAudio) sources.push('system-audio');
  if (frames) sources.push('screenshots');
  if (video) sources.push('video');
  return sources;
}

function sessionRecord(
  title: string,
  recording: ActiveRecording,
  sources: SessionSource[],
  { space = 'business' }: StartOptions,
): Session {
  const { sessionId, language, frames, video, appAudio } = recording;
  return {
    schemaVersion: SCHEMA_VERSION,
    id: sessionId,
    title,
    startedAt: new Date().toISOString(),
    status: 'recording',
    sources,
    producedBy: `orbelo@${platform.app.version}`,
    ...(language && { language }),
    ...(frames && { screenshotIntervalSec: recording.intervalSec }),
    ...(appAudio && { appAudio }),
    ...((frames || video) && { capture: captureRecord(recording) }),
    space,
  };
}

/** What a continuation has to know of the pictures. */
export function captureRecord(recording: ActiveRecording): NonNullable<Session['capture']> {
  const { camera, sourceId, cameraDeviceId, maxWidth, crop, quality } = recording;
  return {
    sourceKind: camera ? 'camera' : 'desktop',
    ...(!camera && sourceId && { sourcePinned: true, sourceId }),
    ...(camera && cameraDeviceId && { cameraDeviceId }),
    ...(maxWidth && { maxWidth }),
    ...(crop && { crop }),
    quality,
  };
}

function choicesToRemember(options: StartOptions, { frames, camera }: ActiveRecording) {
  const choices: Partial<Settings> = {};
  if (options.language) choices.lastRecordLanguage = options.language;
  if (options.screenshotMaxWidth) choices.lastScreenshotMaxWidth = options.screenshotMaxWidth;
  if (options.screenshotIntervalSec) {
    choices.lastScreenshotIntervalSec = options.screenshotIntervalSec;
  }
  // A camera always records video, and a preset leaves the choice as it is.
  if (frames && !camera && options.withVideo !== undefined) {
    choices.lastRecordVideo = options.withVideo;
  }
  return choices;
}

export function startedReply(recording: ActiveRecording): Started {
  const { sessionId, path, systemAudio, frames, camera } = recording;
  return { id: sessionId, path, systemAudio, screenshots: frames, camera };
}
