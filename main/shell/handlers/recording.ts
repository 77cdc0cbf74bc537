import type { ChannelRequest } from '../../../shared/contracts';
import { CAPTURE_QUALITY_PRESETS } from '../../../shared/settings';
import { done, registerHandler } from '../../core/ipc';
import { getActiveRecording } from '../../recording/activeRecording';
import {
  cancelPendingCaptureFallback,
  onCaptureFrame,
  onCaptureSourceLost,
  restartCapture,
  switchScreenshotSource,
} from '../../recording/capture/captureRun';
import { listCaptureSources, mainWindowSource } from '../../recording/capture/captureSources';
import { markCaptureRendererReady } from '../../recording/capture/captureWindow';
import {
  ocrNameAtImage,
  ocrNameAtPoint,
  personBoxAtImage,
  personBoxAtPoint,
} from '../../recording/capture/frameRecognition';
import { onImportFramesDone, writeImportedFrame } from '../../recording/capture/importedFrames';
import { reduceScreenshots } from '../../recording/capture/screenshots';
import { appendVideoChunk, noteVideoSegment } from '../../recording/capture/video';
import { continueSession } from '../../recording/continueSession';
import { importMediaSession, probeImportMedia } from '../../recording/importMedia';
import {
  endSession,
  inOrder,
  pauseSession,
  resumeSession,
  startSession,
} from '../../recording/lifecycle';
import { appendMicChunk } from '../../recording/sound/micChunks';
import { systemAudioSupported } from '../../recording/sound/systemAudio';
import { captureLog } from '../../store/sessions';
import { buildTimeline } from '../../store/timeline';

export function registerRecordingHandlers(): void {
  registerHandler('recording:startSession', ({ title, ...options }) =>
    startSession(title, options),
  );
  registerHandler('recording:continueSession', ({ sessionId, ...overrides }) =>
    continueSession(sessionId, overrides),
  );
  // A window that was reloaded during a start or a stop hears how that came out.
  registerHandler('recording:activeSession', () =>
    inOrder(async () => ({ sessionId: getActiveRecording()?.sessionId ?? null })),
  );
  registerHandler('recording:pause', async ({ sessionId }) => {
    await pauseSession(sessionId);
    return { status: 'paused' };
  });
  registerHandler('recording:resume', async ({ sessionId }) => {
    await resumeSession(sessionId);
    return { status: 'recording' };
  });
  registerHandler('recording:endSession', ({ sessionId }) => endSession(sessionId));
  registerHandler('recording:appendMicChunk', ({ sessionId, index, wav }) =>
    appendMicChunk(sessionId, index, wav),
  );

  registerHandler('recording:listSources', async () => ({ sources: await listCaptureSources() }));
  registerHandler('recording:systemAudioSupported', async () => ({
    supported: await systemAudioSupported(),
  }));
  registerHandler('recording:ownWindowSource', async () => ({
    sourceId: await mainWindowSource(),
  }));
  registerHandler('recording:switchSource', ({ sourceId }) => switchScreenshotSource(sourceId));
  registerHandler('recording:cancelCaptureFallback', () => cancelPendingCaptureFallback());

  registerHandler('capture:ready', async () => {
    // A page that was loaded again doesn't know what it recorded.
    if (!markCaptureRendererReady()) await restartCapture();
    return done;
  });
  registerHandler('capture:frame', async ({ sessionId, index, jpeg }) => ({
    decision: await onCaptureFrame(sessionId, index, jpeg),
  }));
  registerHandler('capture:videoChunk', ({ sessionId, seg, bytes, last }) =>
    appendVideoChunk(sessionId, seg, bytes, last),
  );
  registerHandler('capture:event', (event) => {
    captureLog(event.sessionId, captureLogLine(event));
    actOn(event);
    return done;
  });

  registerHandler('session:probeMedia', ({ filePath }) => probeImportMedia(filePath));
  registerHandler('session:importMedia', ({ filePath, ...options }) =>
    importMediaSession(filePath, options),
  );
  registerHandler('import:videoFrame', async ({ sessionId, index, jpeg }) => {
    await writeImportedFrame(sessionId, index, jpeg);
    return done;
  });
  registerHandler('import:videoFramesDone', ({ sessionId }) => {
    onImportFramesDone(sessionId);
    return done;
  });

  registerHandler('ocr:nameAtPoint', async (at) => ({ name: await ocrNameAtPoint(at) }));
  registerHandler('ocr:nameAtImage', async (at) => ({ name: await ocrNameAtImage(at) }));
  registerHandler('humans:boxAtPoint', async (at) => ({ box: await personBoxAtPoint(at) }));
  registerHandler('humans:boxAtImage', async (at) => ({ box: await personBoxAtImage(at) }));
  registerHandler('screenshots:reduce', async ({ sessionId, preset, minIntervalSec }) => {
    const { dedup } = CAPTURE_QUALITY_PRESETS[preset ?? 'balanced'];
    const reduction = await reduceScreenshots(sessionId, { dedup, minIntervalSec });
    await buildTimeline(sessionId).catch((error) =>
      console.error('[screenshots:reduce] timeline rebuild failed:', error),
    );
    return reduction;
  });
}

type CaptureEvent = ChannelRequest<'capture:event'>;

function captureLogLine(event: CaptureEvent): string {
  switch (event.kind) {
    case 'started':
      return `started source="${event.sourceName}"`;
    case 'sourceLost':
      return `sourceLost source="${event.sourceName ?? ''}" ${event.message ?? ''}`;
    case 'videoSegment': {
      const { seg, startSec, sourceName, mimeType } = event;
      return `videoSegment seg=${seg} startSec=${startSec.toFixed(2)} source="${sourceName}" mime=${mimeType}`;
    }
    case 'error':
      return `ERROR ${event.message}`;
    case 'log':
      return event.message;
  }
}

function actOn(event: CaptureEvent): void {
  const { sessionId } = event;
  if (event.kind === 'error') {
    console.error(`[capture] renderer error for ${sessionId}: ${event.message}`);
  } else if (event.kind === 'sourceLost') {
    onCaptureSourceLost(sessionId, event.sourceName).catch((error) =>
      console.error(`[capture] lost source of ${sessionId}: ${error}`),
    );
  } else if (event.kind === 'videoSegment') {
    const { seg, startSec, sourceName, sourceId, mimeType } = event;
    noteVideoSegment(sessionId, seg, startSec, sourceName, sourceId, mimeType);
  }
}
