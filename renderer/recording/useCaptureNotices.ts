import { useCallback, useEffect, useState } from 'react';
import type { CaptureSource } from '../../shared/contracts/recording';
import type { EventPayload } from '../../shared/events';
import { invoke, subscribe } from '../data/bridge';

/** What the user is told and asked about the recorded screen or window. */
export interface CaptureNotices {
  /** What became of it; null when there is nothing to say. */
  sourcePrompt: EventPayload<'recording:captureFallbackPending'> | null;
  dismissSourcePrompt(): void;
  sourcePickerOpen: boolean;
  sources: CaptureSource[];
  refreshSources(): Promise<void>;
  openSourcePicker(): Promise<void>;
  closeSourcePicker(): void;
  /** The disk takes no more of the computer's sound or the video. */
  isUnwritten: boolean;
  dismissUnwritten(): void;
}

export function useCaptureNotices(): CaptureNotices {
  const [sourcePrompt, setSourcePrompt] = useState<CaptureNotices['sourcePrompt']>(null);
  const [sourcePickerOpen, setSourcePickerOpen] = useState(false);
  const [sources, setSources] = useState<CaptureSource[]>([]);
  const [isUnwritten, setIsUnwritten] = useState(false);

  useEffect(
    () =>
      subscribe('recording:captureFallbackPending', (prompt) => {
        setSourcePrompt(prompt.active ? prompt : null);
      }),
    [],
  );
  useEffect(() => subscribe('recording:unwritten', ({ active }) => setIsUnwritten(active)), []);

  const refreshSources = useCallback(async () => {
    try {
      setSources((await invoke('recording:listSources', {})).sources);
    } catch {
      // The old list is better than none.
    }
  }, []);

  return {
    sourcePrompt,
    dismissSourcePrompt: () => setSourcePrompt(null),
    sourcePickerOpen,
    sources,
    refreshSources,
    async openSourcePicker() {
      await refreshSources();
      setSourcePickerOpen(true);
    },
    closeSourcePicker: () => setSourcePickerOpen(false),
    isUnwritten,
    dismissUnwritten: () => setIsUnwritten(false),
  };
}
