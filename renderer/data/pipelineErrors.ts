import { errorText } from './errors';
import { EMPTY_TRANSCRIPT_MARKER } from './pipelineBus';

/** Worth trying again as it is: the way to the language model was cut. */
export function isTransientError(error: string | null | undefined): boolean {
  return /fetch failed|ECONNRESET|ECONNREFUSED|ETIMEDOUT|network|503|502|504/i.test(error ?? '');
}

/** Worth trying again once the user has seen to it: the model's server on this computer doesn't run. */
export function isServerMissingError(error: string | null | undefined): boolean {
  return /ollama not reachable/i.test(error ?? '');
}

export function isEmptyTranscriptError(error: string | null | undefined): boolean {
  return error === EMPTY_TRANSCRIPT_MARKER || /transcript is empty/i.test(error ?? '');
}

export function formatPipelineError(
  error: string | null | undefined,
  messages: { emptyTranscript: string; network: string },
): string {
  if (!error) return '';
  if (isEmptyTranscriptError(error)) return messages.emptyTranscript;
  if (isTransientError(error)) return messages.network;
  return errorText(error).replace(/^ollama not reachable: /, '');
}
