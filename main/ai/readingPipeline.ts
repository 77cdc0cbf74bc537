import { codeOf } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { getLens } from '../store/lenses';
import { createExtraction, deleteExtraction, type ExtractionMeta } from '../store/readings';
import { generateArtifact } from './lensArtifacts';
import type { LlmCallMeta } from './structuredOutput';
import { generateSummary } from './summary';
import { generateDecisions, generateTasks } from './tasksAndDecisions';

/** Adds a reading through the lens. One that nothing could be written for doesn't stay. */
export async function createReading(
  sessionId: string,
  lensId: string,
  label?: string,
  outputLanguage?: string,
): Promise<ExtractionMeta> {
  const extraction = await createExtraction(sessionId, lensId, label);
  try {
    await runExtractionLensPipeline(sessionId, extraction.id, lensId, outputLanguage);
  } catch (error) {
    await deleteExtraction(sessionId, extraction.id);
    throw error;
  }
  return extraction;
}

/**
 * Writes everything that the lens lists, in its order. A step that fails doesn't keep the next ones
 * from running; only when the model has written nothing at all, the first failure is the answer.
 */
export async function runExtractionLensPipeline(
  sessionId: string,
  extractionId: string,
  lensId: string,
  outputLanguage?: string,
): Promise<void> {
  const lens = await getLens(lensId);
  const steps = lens?.artifactTypeIds ?? ['summary', 'tasks', 'decisions'];
  const failures: unknown[] = [];
  let hasAnswered = false;
  // Mentions belong to the session, not to one of its readings.
  for (const step of steps.filter((step) => step !== 'mentions')) {
    try {
      // A first meeting has no developments, which takes no model to find out.
      const { providerName } = await generateStep(step, sessionId, outputLanguage, extractionId);
      hasAnswered ||= providerName !== 'none';
    } catch (error) {
      if (codeOf(error) === 'cancelled') throw error; // there is nothing left to write for
      failures.push(error);
      console.error(`[readings] ${step} of ${sessionId}/${extractionId}: ${messageOf(error)}`);
    }
  }
  if (failures.length > 0 && !hasAnswered) throw failures[0];
}

/** Writes one thing that a lens lists. */
export async function generateStep(
  artifactTypeId: string,
  sessionId: string,
  outputLanguage?: string,
  extractionId?: string,
): Promise<LlmCallMeta> {
  switch (artifactTypeId) {
    case 'summary':
      return generateSummary(sessionId, outputLanguage, extractionId);
    case 'tasks':
      return (await generateTasks(sessionId, outputLanguage, extractionId)).meta;
    case 'decisions':
      return (await generateDecisions(sessionId, outputLanguage, extractionId)).meta;
    default:
      return (await generateArtifact(sessionId, artifactTypeId, outputLanguage, extractionId)).meta;
  }
}
