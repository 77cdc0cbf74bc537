import { aiWorker } from '../../ai/worker';
import { done, registerHandler } from '../../core/ipc';
import { readArtifact, updateArtifactItem } from '../../store/artifacts';
import {
  deleteExtraction,
  listExtractions,
  PRIMARY_EXTRACTION_ID,
  setExtractionLens,
} from '../../store/readings';

export function registerReadingHandlers(): void {
  registerHandler('extractions:list', async ({ sessionId }) => ({
    extractions: await listExtractions(sessionId),
  }));
  registerHandler('extractions:setLens', async ({ sessionId, extractionId, lensId }) => ({
    extraction: await setExtractionLens(sessionId, extractionId, lensId),
  }));
  registerHandler('extractions:delete', async ({ sessionId, extractionId }) => {
    await deleteExtraction(sessionId, extractionId);
    aiWorker.endChatsAbout({ sessionId, extractionId });
    return done;
  });

  registerHandler('artifact:get', async ({ sessionId, artifactTypeId, extractionId }) => ({
    artifact: await readArtifact(sessionId, artifactTypeId, extractionId),
  }));
  registerHandler('artifact:updateItem', async (input) => {
    const { sessionId, artifactTypeId, extractionId, itemId, ...patch } = input;
    const reading = extractionId ?? PRIMARY_EXTRACTION_ID;
    await updateArtifactItem(sessionId, artifactTypeId, reading, itemId, patch);
    const artifact = await readArtifact(sessionId, artifactTypeId, reading);
    return { items: artifact?.items ?? [] };
  });
}
