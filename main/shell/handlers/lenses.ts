import { done, registerHandler } from '../../core/ipc';
import { listArtifactTypes } from '../../store/artifactTypes';
import { createLensPreset, deleteLens, listLenses, updateLens } from '../../store/lenses';

export function registerLensHandlers(): void {
  registerHandler('lenses:list', async () => ({ lenses: await listLenses() }));
  registerHandler('lenses:createPreset', async (input) => ({
    lens: await createLensPreset(input),
  }));
  registerHandler('lenses:update', async ({ id, ...patch }) => ({
    lens: await updateLens(id, patch),
  }));
  registerHandler('lenses:delete', async ({ id }) => {
    await deleteLens(id);
    return done;
  });
  registerHandler('artifactTypes:list', async () => ({ artifactTypes: await listArtifactTypes() }));
}
