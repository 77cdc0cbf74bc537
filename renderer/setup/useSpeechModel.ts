import { useCallback, useEffect, useRef, useState } from 'react';
import { messageOf } from '../../shared/messageOf';
import type { ModelId } from '../../shared/settings';
import { MODEL_CATALOG } from '../../shared/speechModels';
import { invoke, subscribe } from '../data/bridge';
import { SETUP_MODEL } from './answers';

export interface SpeechModel {
  isInstalled: boolean;
  /** In bytes, while it downloads. */
  progress: { done: number; total: number } | null;
  error: string | null;
  /** True once the model is there. */
  download(): Promise<boolean>;
}

/** The wizard's speech model. A download goes on when the wizard moves on or ends. */
export function useSpeechModel(installed: ReadonlySet<ModelId>): SpeechModel {
  const [isDownloaded, setIsDownloaded] = useState(false);
  const [progress, setProgress] = useState<SpeechModel['progress']>(null);
  const [error, setError] = useState<string | null>(null);
  const stopListening = useRef<(() => void) | null>(null);
  useEffect(() => () => stopListening.current?.(), []);
  const isInstalled = isDownloaded || installed.has(SETUP_MODEL);

  const download = useCallback(async () => {
    setError(null);
    if (isInstalled) return true;
    setProgress({ done: 0, total: MODEL_CATALOG[SETUP_MODEL].approxBytes });
    stopListening.current = subscribe('whisper:modelDownloadProgress', (event) => {
      if (event.modelId !== SETUP_MODEL || event.finished) return;
      setProgress({ done: event.bytesDone, total: event.bytesTotal });
    });
    try {
      await invoke('whisper:downloadModel', { id: SETUP_MODEL });
      setIsDownloaded(true);
      return true;
    } catch (failure) {
      setError(messageOf(failure));
      return false;
    } finally {
      stopListening.current();
      setProgress(null);
    }
  }, [isInstalled]);

  return { isInstalled, progress, error, download };
}
