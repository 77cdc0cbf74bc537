import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rm, stat, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { platform } from '../../../platform';
import type { ModelId } from '../../../shared/settings';
import { MODEL_CATALOG } from '../../../shared/speechModels';
import { moveIntoPlace } from '../../core/files';
import { userDataFile } from '../../store/foundations';

/** A smaller file is an error page or what a broken copy left. */
export const SMALLEST_MODEL_BYTES = 1025;

export interface InstalledModel {
  id: ModelId;
  bytes: number;
  installed: true;
}

export function modelPath(id: ModelId): string {
  return join(modelsFolder(), MODEL_CATALOG[id].filename);
}

/** In the order of the catalog. Never fails. */
export async function listInstalledModels(): Promise<InstalledModel[]> {
  const ids = Object.keys(MODEL_CATALOG) as ModelId[];
  const models = await Promise.all(
    ids.map(async (id) => {
      const file = await stat(modelPath(id)).catch(() => null);
      if (!file?.isFile() || file.size < SMALLEST_MODEL_BYTES) return null;
      return { id, bytes: file.size, installed: true as const };
    }),
  );
  return models.filter((model) => model !== null);
}

export async function isModelInstalled(id: ModelId): Promise<boolean> {
  return (await listInstalledModels()).some((model) => model.id === id);
}

export async function deleteModel(id: ModelId): Promise<void> {
  await rm(modelPath(id), { force: true });
}

/** Makes models that came with the program usable where downloaded ones lie. */
export async function migrateLegacyModels(): Promise<void> {
  await mkdir(modelsFolder(), { recursive: true });
  const shipped = shippedModelsFolder();
  const names = await readdir(shipped).catch(() => []);
  for (const name of names.filter((one) => one.endsWith('.bin'))) {
    const target = join(modelsFolder(), name);
    if (existsSync(target)) continue;
    const source = join(shipped, name);
    // An update may have moved the program, and left a link that leads nowhere.
    await rm(target, { force: true })
      .then(() => symlink(source, target))
      .catch(() => copyWhole(source, target))
      .catch(() => {});
  }
}

/** One that is stopped half-way must not pass for an installed model. */
async function copyWhole(source: string, target: string): Promise<void> {
  const temporaryPath = `${target}.tmp`;
  await copyFile(source, temporaryPath);
  await moveIntoPlace(temporaryPath, target);
}

/** Finds the pauses in a sound before it is recognised; null when none is installed. */
export async function voiceActivityModel(): Promise<string | null> {
  for (const folder of [shippedModelsFolder(), modelsFolder()]) {
    const names = await readdir(folder).catch(() => []);
    const last = names
      .filter((name) => /^ggml-silero-.*\.bin$/.test(name))
      .sort()
      .at(-1);
    if (last) return join(folder, last);
  }
  return null;
}

function modelsFolder(): string {
  return userDataFile('whisper-models');
}

function shippedModelsFolder(): string {
  return join(platform.app.resourcesPath(), 'whisper', 'models');
}
