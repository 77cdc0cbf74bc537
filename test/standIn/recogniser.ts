import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ModelId } from '../../shared/settings';
import { MODEL_CATALOG } from '../../shared/speechModels';

/** The value for `ORBELO_WHISPER_CLI` that makes the program use the stand-in. */
export const STAND_IN_RECOGNISER = fileURLToPath(new URL('whisper-cli.mjs', import.meta.url));

/**
 * Puts a file where the program looks for a speech model. With a `speed` the stand-in works that many
 * times as fast as the sound plays, else as fast as it can.
 */
export async function installStandInModel(
  userData: string,
  { id = 'large-v3-turbo-q5_0', speed }: { id?: ModelId; speed?: number } = {},
): Promise<string> {
  const path = join(userData, 'whisper-models', MODEL_CATALOG[id].filename);
  await mkdir(join(path, '..'), { recursive: true });
  await writeFile(path, JSON.stringify({ speed }).padEnd(2000));
  return path;
}
