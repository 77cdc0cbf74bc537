import { messageOf } from '../../shared/messageOf';
import { getLens } from '../store/lenses';
import { createExtraction, deleteExtraction, type ExtractionMeta } from '../store/readings';
import { generateArtifact } from './lensArtifacts';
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
 * from running; only when none succeeds, the first failure is the answer.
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
  // Mentions belong to the session, not to one of its readings.
  const own = steps.filter((step) => step !== 'mentions');
  for (const step of own) {
    try {
      await generate(step, sessionId, outputLanguage, extractionId);
    } catch (error) {
      failures.push(error);
      console.error(`[readings] ${step} of ${sessionId}/${extractionId}: ${messageOf(error)}`);
    }
  }
  if (own.length > 0 && failures.length === own.length) throw failures[0];
}

function generate(
  artifactTypeId: string,
  sessionId: string,
  outputLanguage: string | undefined,
  extractionId: string,
): Promise<unknown> {
  switch (artifactTypeId) {
    case 'summary':
      return generateSummary(sessionId, outputLanguage, extractionId);
    case 'tasks':
      return generateTasks(sessionId, outputLanguage, extractionId);
    case 'decisions':
      return generateDecisions(sessionId, outputLanguage, extractionId);
    default:
      return generateArtifact(sessionId, artifactTypeId, outputLanguage, extractionId);
  }
}
