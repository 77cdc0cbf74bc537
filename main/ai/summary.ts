import { readFile } from 'node:fs/promises';
import { failure } from '../../shared/failures';
import { atomicWriteFile, inTurn, isMissing } from '../core/files';
import { emitEvent } from '../core/ipc';
import {
  artifactPath,
  ensureExtractionDir,
  isPrimary,
  PRIMARY_EXTRACTION_ID,
  touchExtraction,
} from '../store/readings';
import { emitExtractEstimate, recordJobSample } from './jobTimes';
import { readingContext, renderExtractPrompts } from './readingContext';
import { type LlmCallMeta, logAiTiming, metaFor } from './structuredOutput';
import { formatTranscript } from './transcriptText';
import { aiWorker } from './worker';

const SUMMARY_FILENAME = 'summary.md';
const MAX_OUTPUT_TOKENS = 3072;

export type Summary = LlmCallMeta & { text: string };

/**
 * Has the model write the notes of a reading, which the windows see while they are written. The
 * file changes only once they are complete.
 */
export async function generateSummary(
  sessionId: string,
  outputLanguage?: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<Summary> {
  const context = await readingContext(sessionId, extractionId, outputLanguage);
  const transcript = formatTranscript(context.transcript);
  const { system, userPrompt, cloud } = renderExtractPrompts(context.lens, 'summary', {
    detectedLanguage: context.language,
    ...context.vars,
    transcript,
  });
  const bucket = await emitExtractEstimate('summary', sessionId, extractionId, transcript.length);

  const startedAt = Date.now();
  const reading = isPrimary(extractionId) ? { sessionId } : { sessionId, extractionId };
  const answer = await aiWorker.call(
    'worker:llmChat',
    {
      system,
      messages: [{ role: 'user', content: userPrompt }],
      maxOutputTokens: MAX_OUTPUT_TOKENS,
      cloud,
    },
    {
      onPartial: (delta, restart) =>
        emitEvent('ai:streamDelta', { kind: 'summary', ...reading, delta, restart }),
      about: context.about,
    },
  );
  // The summary so far may be good, and the user may have worked on it.
  if (!answer.text.trim()) {
    throw failure('llm-failed', 'the language model returned an empty summary');
  }

  const path = artifactPath(sessionId, extractionId, SUMMARY_FILENAME);
  await ensureExtractionDir(sessionId, extractionId);
  await inTurn(path, () => atomicWriteFile(path, answer.text));
  touchExtraction(sessionId, extractionId).catch(() => {});
  const meta = metaFor(answer, startedAt);
  void recordJobSample(bucket, transcript.length, meta.durationMs);
  logAiTiming(sessionId, 'summary', meta);
  return { text: answer.text, ...meta };
}

/** Null when there is none yet. */
export async function readSummary(
  sessionId: string,
  extractionId = PRIMARY_EXTRACTION_ID,
): Promise<string | null> {
  try {
    return await readFile(artifactPath(sessionId, extractionId, SUMMARY_FILENAME), 'utf8');
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
