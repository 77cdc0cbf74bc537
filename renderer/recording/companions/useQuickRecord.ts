import { useEffect } from 'react';
import type { EventPayload } from '../../../shared/events';
import type { Settings } from '../../../shared/settings';
import { invoke, subscribe } from '../../data/bridge';
import { defaultTitle } from '../defaultTitle';
import { useLatest } from '../recordingHooks';
import type { Recording, RecordingStartOptions } from '../useRecordingControl';

/** Starts a recording of what the user chose in the region overlay, with the choices of the last time. */
export function useQuickRecord(recording: Pick<Recording, 'start' | 'sessionInfo'>): void {
  const latest = useLatest(recording);
  useEffect(
    () =>
      subscribe('quickRecord:start', async (region) => {
        if (latest.current.sessionInfo) return;
        try {
          const settings = await invoke('settings:get', {});
          await latest.current.start(quickStart(region, settings));
        } catch (error) {
          console.warn('[quickRecord] start failed:', error);
        }
      }),
    [latest],
  );
}

function quickStart(
  { sourceId, crop, captureBounds }: EventPayload<'quickRecord:start'>,
  settings: Settings,
): RecordingStartOptions {
  return {
    title: defaultTitle(),
    withMic: true,
    withSystemAudio: true,
    withScreenshots: true,
    language: settings.lastRecordLanguage ?? settings.languages[0] ?? 'en',
    screenshotSourceId: sourceId,
    screenshotCrop: crop,
    captureBounds,
    screenshotMaxWidth: settings.lastScreenshotMaxWidth,
    screenshotIntervalSec: settings.lastScreenshotIntervalSec,
    afterStop: settings.recordingAutoPipeline ?? {
      transcribe: true,
      summarize: true,
      extract: true,
    },
  };
}
