import type { EventPayload } from '../../../shared/events';

export type TranscriptionProgress = EventPayload<'transcription:progress'>;

const listeners = new Set<(progress: TranscriptionProgress) => void>();

export function onTranscriptionProgress(
  listener: (progress: TranscriptionProgress) => void,
): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function reportTranscription(progress: TranscriptionProgress): void {
  for (const listener of listeners) listener(progress);
}
