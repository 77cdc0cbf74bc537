import { aiWorker } from '../../ai/worker';
import { registerHandler } from '../../core/ipc';
import { updateSettings } from '../../core/settings';
import { readArtifact, updateArtifactItem } from '../../store/artifacts';
import { listArtifactTypes } from '../../store/artifactTypes';
import { clearLensReferences } from '../../store/folders';
import { createLensPreset, deleteLens, listLenses, updateLens } from '../../store/lenses';
import {
  computeDirectoryAggregates,
  getEntityProfile,
  listEnrichedRelationsFor,
} from '../../store/profiles';
import {
  deleteExtraction,
  listExtractions,
  PRIMARY_EXTRACTION_ID,
  setExtractionLens,
} from '../../store/readings';
import {
  createRelation,
  createRelationType,
  deleteRelation,
  deleteRelationType,
  readRelationTypes,
  updateRelation,
  updateRelationType,
} from '../../store/relations';

const done = { ok: true } as const;

export function registerRelationsHandlers(): void {
  registerRelations();
  registerLenses();
  registerReadings();
}

function registerRelations(): void {
  registerHandler('relations:list', async ({ entityKind, entityId }) => ({
    relations: await listEnrichedRelationsFor(entityKind, entityId),
  }));
  registerHandler('relations:create', async (input) => ({ relation: await createRelation(input) }));
  registerHandler('relations:update', async (input) => ({ relation: await updateRelation(input) }));
  registerHandler('relations:delete', async ({ id }) => {
    await deleteRelation(id);
    return done;
  });

  registerHandler('relationTypes:list', async () => ({
    relationTypes: (await readRelationTypes()).relationTypes,
  }));
  registerHandler('relationTypes:create', async (input) => ({
    relationType: await createRelationType(input),
  }));
  registerHandler('relationTypes:update', async ({ id, ...patch }) => ({
    relationType: await updateRelationType(id, patch),
  }));
  registerHandler('relationTypes:delete', async ({ id }) => {
    await deleteRelationType(id);
    return done;
  });

  registerHandler('entity:profile', ({ kind, id }) => getEntityProfile(kind, id));
  registerHandler('entities:aggregates', async ({ kind }) => ({
    aggregates: await computeDirectoryAggregates(kind),
  }));
}

function registerLenses(): void {
  registerHandler('lenses:list', async () => ({ lenses: await listLenses() }));
  registerHandler('lenses:createPreset', async (input) => ({
    lens: await createLensPreset(input),
  }));
  registerHandler('lenses:update', async ({ id, ...patch }) => ({
    lens: await updateLens(id, patch),
  }));
  registerHandler('lenses:delete', async ({ id }) => {
    await deleteLens(id);
    await clearLensReferences(id);
    await updateSettings(({ recordingDefaultLensId, ...settings }) =>
      recordingDefaultLensId === id ? settings : undefined,
    );
    return done;
  });
  registerHandler('artifactTypes:list', async () => ({ artifactTypes: await listArtifactTypes() }));
}

function registerReadings(): void {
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
