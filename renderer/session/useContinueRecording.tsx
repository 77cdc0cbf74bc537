import { type ReactNode, useEffect, useState } from 'react';
import type { CaptureSource } from '../../shared/contracts/recording';
import type { Session } from '../../shared/session';
import { invoke } from '../data/bridge';
import { useRecording } from '../recording/context';
import { SourcePickerModal } from '../recording/pickers/SourcePickerModal';

/**
 * Records on in a session that has ended. Where its screen was recorded, the user says again which
 * one: the window of that time may be gone. A camera session goes on with its camera.
 */
export function useContinueRecording({ id: sessionId, sources, capture }: Session): {
  trigger: () => Promise<void>;
  modals: ReactNode;
  /** Why it didn't begin. */
  error: string | null;
} {
  const { recording, continueRecording, startError, micError } = useRecording();
  const [choices, setChoices] = useState<CaptureSource[] | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  useEffect(() => {
    if (recording) setHasFailed(false);
  }, [recording]);

  const begin = async (screenshotSourceId?: string) => {
    setChoices(null);
    const begun = await continueRecording(
      sessionId,
      screenshotSourceId === undefined ? {} : { screenshotSourceId },
    );
    setHasFailed(begun === null);
  };
  const listChoices = async () => {
    setChoices((await invoke('recording:listSources', {})).sources);
  };
  const hasPictures = sources.includes('screenshots') || sources.includes('video');
  const hasScreen = hasPictures && capture?.sourceKind !== 'camera';

  return {
    async trigger() {
      if (recording) return;
      // Without the list, the recording goes on with what it has.
      if (hasScreen) await listChoices().catch(() => begin());
      else await begin();
    },
    modals: choices && (
      <SourcePickerModal
        sources={choices}
        selectedId={capture?.sourceId ?? null}
        onPick={(id) => void begin(id ?? '')}
        onRefresh={() => void listChoices().catch(() => {})}
        onClose={() => setChoices(null)}
      />
    ),
    error: hasFailed ? (startError ?? micError) : null,
  };
}
