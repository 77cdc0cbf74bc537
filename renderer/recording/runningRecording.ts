import type { Session } from '../../shared/session';
import { invoke } from '../data/bridge';
import type { HeldRecording } from './useRecordingControl';

/**
 * The recording that the main process still runs, though this window knows nothing of it: it was
 * reloaded. Its microphone and the choices made at its start are gone with the old page.
 */
export async function readRunningRecording(): Promise<{
  recording: HeldRecording;
  elapsedSec: number;
  paused: boolean;
  lostMic: boolean;
  /** It was played by the old page. */
  lostLecture: boolean;
} | null> {
  const { sessionId } = await invoke('recording:activeSession', {});
  if (!sessionId) return null;
  const [{ session, path }, settings] = await Promise.all([
    invoke('sessions:get', { sessionId }),
    invoke('settings:get', {}),
  ]);
  const steps = settings.recordingAutoPipeline ?? {
    transcribe: true,
    summarize: true,
    extract: true,
  };
  const hasSource = (source: Session['sources'][number]) => session.sources.includes(source);
  return {
    recording: {
      info: {
        id: sessionId,
        path,
        systemAudio: hasSource('system-audio'),
        screenshots: hasSource('screenshots'),
        camera: session.capture?.sourceKind === 'camera',
        meeting: false,
      },
      withMic: false,
      autoStopSec: 0,
      afterStop: hasSource('mic') || hasSource('system-audio') ? steps : null,
      language: null,
    },
    elapsedSec: recordedSec(session, Date.now()),
    paused: session.status === 'paused',
    lostMic: hasSource('mic'),
    lostLecture: session.appAudio ?? false,
  };
}

/** The time from the start without the pauses, of which the last may still go on. */
export function recordedSec(
  { startedAt, pauses = [] }: Pick<Session, 'startedAt' | 'pauses'>,
  now: number,
): number {
  const untilNow = (now - Date.parse(startedAt)) / 1000;
  const pausedSec = pauses.map(
    ({ pausedAtSec, resumedAtSec = untilNow }) => resumedAtSec - pausedAtSec,
  );
  return Math.max(0, untilNow - pausedSec.reduce((sum, sec) => sum + sec, 0));
}
