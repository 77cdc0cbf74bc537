import type { ActiveRecording } from './activeRecording';
import { startCapture, stopCapture } from './capture/captureRun';
import { type ResolvedSource, resolveSource } from './capture/captureSources';
import { ensureCaptureWindow } from './capture/captureWindow';
import { recordedSec, runClock } from './recordingClock';
import { startSystemAudio, stopSystemAudio } from './sound/systemAudio';

/**
 * Starts everything that the main process records, and then the clock. All that waits, for a page or a
 * permission, comes before, so that sound, pictures and video begin together. When one can't start, none runs.
 */
export async function startSources(recording: ActiveRecording): Promise<void> {
  const withPictures = recording.frames || recording.video;
  const [source, sound] = await Promise.allSettled([
    withPictures ? readySource(recording) : null,
    recording.systemAudio ? startSound(recording) : null,
  ]);
  try {
    if (source.status === 'rejected') throw source.reason;
    if (sound.status === 'rejected') throw sound.reason;
    if (source.value) await startCapture(recording, source.value);
    else runClock(recording.clock);
  } catch (error) {
    await stopSystemAudio();
    throw error;
  }
}

function startSound(recording: ActiveRecording): Promise<void> {
  const { sessionId, appAudio } = recording;
  return startSystemAudio(sessionId, {
    includeApp: appAudio,
    // It may be there before the pictures are.
    isWanted: () => recording.clock.runsSinceMs !== null,
    recordedSec: () => recordedSec(recording.clock),
  });
}

async function readySource(recording: ActiveRecording): Promise<ResolvedSource> {
  const resolved = resolveSource(recording).catch((error) => {
    // Closed during a pause: the capture window reports it lost, as it would have without the pause.
    if (recording.lastSource) return recording.lastSource;
    throw error;
  });
  const [source] = await Promise.all([resolved, ensureCaptureWindow()]);
  return source;
}

/** Stops them side by side. Each failure is logged; the recording ends all the same. */
export async function stopSources(): Promise<void> {
  await Promise.all([
    stopCapture().catch(logged('pictures')),
    stopSystemAudio().catch(logged('system audio')),
  ]);
}

export function logged(what: string): (error: unknown) => void {
  return (error) => console.error(`[recording] could not end the ${what}: ${error}`);
}
