import type { ActiveRecording } from './activeRecording';
import { startCapture, stopCapture } from './capture/captureRun';
import { type ResolvedSource, resolveSource } from './capture/captureSources';
import { ensureCaptureWindow } from './capture/captureWindow';
import { recordedSecAwake } from './recordingWatches';
import { startSystemAudio, stopSystemAudio } from './sound/systemAudio';

/**
 * Starts everything that the main process records. All that waits, for a page or a permission, comes
 * before `runClock`, so that sound, pictures and video begin together. When one can't start, none runs.
 */
export async function startSources(
  recording: ActiveRecording,
  runClock: () => void,
): Promise<void> {
  const withPictures = recording.frames || recording.video;
  const source = withPictures ? await readySource(recording) : null;
  if (recording.systemAudio) {
    await startSystemAudio(recording.sessionId, {
      includeApp: recording.appAudio,
      recordedSec: () => recordedSecAwake(recording),
    });
  }
  if (!source) return runClock();
  try {
    await startCapture(recording, source, runClock);
  } catch (error) {
    await stopSystemAudio();
    throw error;
  }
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
