import { done, registerHandler } from '../../core/ipc';
import {
  computeDirectoryAggregates,
  getEntityProfile,
  listEnrichedRelationsFor,
  listRelationsOfAll,
} from '../../store/profiles';
import {
  createRelation,
  createRelationType,
  deleteRelation,
  deleteRelationType,
  readRelationTypes,
  updateRelation,
  updateRelationType,
} from '../../store/relations';

export function registerRelationsHandlers(): void {
  registerHandler('relations:list', async ({ entityKind, entityId }) => ({
    relations: entityId
      ? await listEnrichedRelationsFor(entityKind, entityId)
      : await listRelationsOfAll(entityKind),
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
