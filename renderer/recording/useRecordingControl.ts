import { useEffect, useRef, useState } from 'react';
import type { ChannelInput } from '../../shared/contracts';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { CaptureBounds } from '../../shared/records';
import type { LanguageCode } from '../../shared/settings';
import { invoke, subscribe } from '../data/bridge';
import { sessionsBus } from '../data/sessionsBus';
import { readActiveSpace } from '../data/space';
import { afterStopKicked, runAfterStopOnce } from './afterStop';
import { openCamera } from './openCamera';
import { useAutoStop, useKept, useLatest, useOwnClock } from './recordingHooks';
import { readRunningRecording } from './runningRecording';
import { saveSound, unsavedSound } from './unsavedSound';
import { type CaptureNotices, useCaptureNotices } from './useCaptureNotices';
import { type MicCapture, type MicChunk, useMicCapture } from './useMicCapture';

type StartRequest = ChannelInput<'recording:startSession'>;

export type AfterStopSteps = NonNullable<StartRequest['afterStop']>;

export interface RecordingSessionInfo {
  id: string;
  /** The session's folder. */
  path: string;
  systemAudio: boolean;
  screenshots: boolean;
  camera: boolean;
  /** The recorded window is that of a meeting. */
  meeting: boolean;
}

export interface RecordingStartOptions extends StartRequest {
  /** The microphone to open in place of the selected one. */
  micDeviceId?: string;
  /** Where on the screen the border of the recorded region is drawn. */
  captureBounds?: CaptureBounds;
  meeting?: boolean;
}

export interface Recording
  extends Pick<MicCapture, 'chunkCount' | 'devices' | 'selectedDeviceId' | 'setSelectedDeviceId'> {
  recording: boolean;
  paused: boolean;
  starting: boolean;
  stopping: boolean;
  /** A pause or a resume is under way. */
  pausing: boolean;
  sessionInfo: RecordingSessionInfo | null;
  /** Recorded time: pauses don't count. */
  elapsedSec: number;
  /** 0 is off. */
  autoStopSec: number;
  /** Of microphone chunks, since the start. */
  bytesWritten: number;
  micError: string | null;
  startError: string | null;
  /** The folder of the session that was stopped last. */
  stoppedPath: string | null;
  /** Null when nothing was started; the reason is in `startError` or `micError`. */
  start(options: RecordingStartOptions): Promise<{ id: string } | null>;
  continueRecording(
    sessionId: string,
    overrides?: Omit<ChannelInput<'recording:continueSession'>, 'sessionId'>,
  ): Promise<{ id: string } | null>;
  stop(): Promise<void>;
  pause(): Promise<void>;
  resume(): Promise<void>;
}

/** For what floats above the page while a recording is live. */
export interface RecordingNotices extends CaptureNotices {
  selfView: { cameraDeviceId: string | null; hidden: boolean };
  hideSelfView(): void;
  /** The last recording was to have video, and has none. */
  videoMissing: boolean;
  dismissVideoMissing(): void;
  /** False when only the screen, a camera or the computer's sound is recorded. */
  usesMic: boolean;
  /** The microphone's level, which sinks by itself. */
  peak(): number;
}

/** The live recording, with what its stop has to know. */
export interface HeldRecording {
  info: RecordingSessionInfo;
  withMic: boolean;
  autoStopSec: number;
  afterStop: AfterStopSteps | null;
  language: LanguageCode | null;
}

const ON_CONTINUE: AfterStopSteps = { transcribe: true, summarize: true, extract: false };

export function useRecordingControl(): { recording: Recording; notices: RecordingNotices } {
  const held = useKept<HeldRecording | null>(null);
  const starting = useKept(false);
  const stopping = useKept(false);
  const pausing = useKept(false);
  const beginning = useRef<Promise<unknown>>(Promise.resolve());
  const [bytesWritten, setBytesWritten] = useState(0);
  const [startError, setStartError] = useState<string | null>(null);
  const [stoppedPath, setStoppedPath] = useState<string | null>(null);
  const [cameraDeviceId, setCameraDeviceId] = useState<string | null>(null);
  const [selfViewHidden, setSelfViewHidden] = useState(false);
  const [videoMissing, setVideoMissing] = useState(false);

  const mic = useMicCapture({
    onChunk: async ({ index, wav }: MicChunk) => {
      const sessionId = held.current?.info.id;
      if (!sessionId) return;
      const { bytes } = await invoke('recording:appendMicChunk', { sessionId, index, wav });
      setBytesWritten((before) => before + bytes);
    },
  });
  // A recording without microphone has no other clock in this window.
  const ownClock = useOwnClock();

  const isLive = held.value !== null && !starting.value;
  const usesMic = held.value?.withMic ?? false;
  const elapsedSec = held.value && !usesMic ? ownClock.elapsedSec : mic.elapsedSec;

  function hold(recording: HeldRecording): void {
    held.set(recording);
    setBytesWritten(0);
    setStoppedPath(null);
    setSelfViewHidden(false);
    setVideoMissing(false);
    if (!recording.withMic) ownClock.start();
    sessionsBus.emit();
  }

  function letGo(): void {
    held.set(null);
    ownClock.stop();
    setCameraDeviceId(null);
    sessionsBus.emit();
  }

  /**
   * The microphone is opened first: it may take a second, and what is said in that time would be
   * missing from the sound, but not from the pictures.
   */
  function begin(...asked: Parameters<typeof openAndBegin>): Promise<{ id: string } | null> {
    if (starting.current || held.current) return Promise.resolve(null);
    const begun = openAndBegin(...asked);
    beginning.current = begun;
    return begun;
  }

  async function openAndBegin(
    microphone: { wanted: boolean; deviceId?: string },
    request: () => Promise<{ recording: HeldRecording; firstChunk: number }>,
  ): Promise<{ id: string } | null> {
    starting.set(true);
    setStartError(null);
    try {
      if (microphone.wanted && !(await mic.open(microphone.deviceId))) return null;
      const { recording, firstChunk } = await request();
      if (recording.withMic) mic.start(firstChunk);
      else await mic.stop();
      hold(recording);
      return { id: recording.info.id };
    } catch (error) {
      setStartError(messageOf(error));
      await mic.stop();
      letGo();
      return null;
    } finally {
      starting.set(false);
    }
  }

  function start(options: RecordingStartOptions): Promise<{ id: string } | null> {
    const { micDeviceId, captureBounds, meeting = false, ...asked } = options;
    const withMic = asked.withMic !== false;
    return begin({ wanted: withMic, deviceId: micDeviceId }, async () => {
      const giveCameraBack = asked.withCamera
        ? await borrowCamera(asked.cameraDeviceId).catch(() => {
            throw failure('camera-failed');
          })
        : () => {};
      // Read now, so that a quick recording lands in the space that the window shows.
      const space = asked.space ?? readActiveSpace();
      const reply = await invoke('recording:startSession', {
        ...wanted(asked),
        withMic,
        space,
      }).finally(giveCameraBack);
      setCameraDeviceId((asked.withCamera && asked.cameraDeviceId) || null);
      if (asked.withScreenshots && captureBounds) {
        invoke('recordingBorder:show', captureBounds).catch(ignore);
      }
      return {
        recording: {
          info: { ...reply, meeting },
          withMic,
          autoStopSec: asked.autoStopSec ?? 0,
          afterStop: asked.afterStop ?? null,
          language: asked.language ?? null,
        },
        firstChunk: 0,
      };
    });
  }

  const continueRecording: Recording['continueRecording'] = async (sessionId, overrides) => {
    const wantsMic = await recordsMicrophone(sessionId).catch(() => false);
    return begin({ wanted: wantsMic }, async () => {
      // What is said now would get the numbers of the sound that still waits.
      if (unsavedSound.get().has(sessionId)) throw failure('ENOSPC');
      const reply = await invoke('recording:continueSession', { sessionId, ...overrides });
      const { micNextIndex, withMic, ...info } = reply;
      // What is said from now on has not been transcribed yet.
      afterStopKicked.delete(sessionId);
      return {
        recording: {
          info: { ...info, meeting: false },
          withMic,
          autoStopSec: 0,
          afterStop: ON_CONTINUE,
          language: null,
        },
        firstChunk: micNextIndex,
      };
    });
  };

  async function stop(): Promise<void> {
    if (stopping.current) return;
    stopping.set(true);
    try {
      await beginning.current;
      invoke('recordingBorder:hide', {}).catch(ignore);
      // Every chunk that can be written has to be before the session ends.
      const unwritten = await mic.stop();
      const ended = held.current;
      if (!ended) return;
      const sessionId = ended.info.id;
      const saved = saveSound(sessionId, unwritten);
      const { path, videoMissing = false } = await invoke('recording:endSession', { sessionId });
      setStoppedPath(path);
      setVideoMissing(videoMissing);
      letGo();
      const { afterStop, language } = ended;
      if (afterStop) {
        saved
          .then(() => runAfterStopOnce(sessionId, afterStop, language ?? undefined))
          .catch((error) => console.warn('[after-stop] pipeline failed:', error));
      }
    } finally {
      stopping.set(false);
    }
  }

  async function changePause(
    channel: 'recording:pause' | 'recording:resume',
    clock: (of: { pause(): unknown; resume(): unknown }) => unknown,
  ): Promise<void> {
    const current = held.current;
    if (pausing.current || !current) return;
    pausing.set(true);
    try {
      await invoke(channel, { sessionId: current.info.id });
      await clock(current.withMic ? mic : ownClock);
      sessionsBus.emit();
    } finally {
      pausing.set(false);
    }
  }
  const pause = () => changePause('recording:pause', (clock) => clock.pause());
  const resume = () => changePause('recording:resume', (clock) => clock.resume());

  useAutoStop({ recording: isLive, autoStopSec: held.value?.autoStopSec ?? 0, elapsedSec, stop });

  // The window was reloaded while it recorded. Its microphone is gone, but every Stop has to work.
  const rejoin = useLatest(async () => {
    const running = await readRunningRecording();
    if (!running || held.current || starting.current) return;
    hold(running.recording);
    ownClock.start(running.elapsedSec);
    if (running.paused) ownClock.pause();
    if (running.lostMic) setStartError(failure('mic-lost').message);
    // What is played and shown now is something else.
    if (running.lostLecture) await stop();
  });
  useEffect(() => {
    rejoin.current().catch(ignore);
  }, [rejoin]);

  const notices = useCaptureNotices();
  const operations = useLatest({ pause, resume, stop, switchSource: notices.openSourcePicker });
  useEffect(() => {
    const endControl = subscribe('recording:controlRequest', ({ kind }) => {
      Promise.resolve(operations.current[kind]()).catch((error) =>
        console.warn(`[recording] ${kind} failed:`, error),
      );
    });
    const endAfterStop = subscribe('recording:afterStopPipeline', (request) => {
      const { sessionId, afterStop, language } = request;
      // What has its text already came from the phone, in the middle of something else.
      const isQuiet = !afterStop.transcribe;
      runAfterStopOnce(sessionId, afterStop, language ?? undefined, isQuiet).catch((error) =>
        console.warn('[after-stop] backstop pipeline failed:', error),
      );
    });
    return () => {
      endControl();
      endAfterStop();
    };
  }, [operations]);

  return {
    recording: {
      recording: isLive,
      paused: usesMic ? mic.paused : ownClock.paused,
      starting: starting.value,
      stopping: stopping.value,
      pausing: pausing.value,
      sessionInfo: held.value?.info ?? null,
      elapsedSec,
      autoStopSec: held.value?.autoStopSec ?? 0,
      chunkCount: mic.chunkCount,
      bytesWritten,
      micError: mic.error,
      startError,
      stoppedPath,
      devices: mic.devices,
      selectedDeviceId: mic.selectedDeviceId,
      setSelectedDeviceId: mic.setSelectedDeviceId,
      start,
      continueRecording,
      stop,
      pause,
      resume,
    },
    notices: {
      ...notices,
      selfView: { cameraDeviceId, hidden: selfViewHidden },
      hideSelfView: () => setSelfViewHidden(true),
      videoMissing,
      dismissVideoMissing: () => setVideoMissing(false),
      usesMic,
      peak: mic.peak,
    },
  };
}

/** 0 and an empty text stand for "not wanted", which a request says by leaving the key out. */
function wanted(options: StartRequest): StartRequest {
  const given = Object.entries(options).filter(([, value]) => value || value === false);
  return Object.fromEntries(given) as StartRequest;
}

/**
 * Opens the camera before anything is recorded: one that is unplugged, or in use elsewhere, would leave a
 * recording without a picture. Answers the way to let go.
 */
async function borrowCamera(deviceId: string | undefined): Promise<() => void> {
  const stream = await openCamera(deviceId);
  return () => {
    for (const track of stream.getTracks()) track.stop();
  };
}

/** An imported sound goes on with the microphone, too. */
async function recordsMicrophone(sessionId: string): Promise<boolean> {
  const { session } = await invoke('sessions:get', { sessionId });
  return session.sources.includes('mic') || session.sources.includes('imported');
}

function ignore(): void {}
