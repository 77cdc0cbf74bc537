import type { EventPayload } from '../../../shared/events';
import { createListeners } from '../../core/listeners';

export type TranscriptionProgress = EventPayload<'transcription:progress'>;

export const { add: onTranscriptionProgress, tell: reportTranscription } =
  createListeners<TranscriptionProgress>();
