import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { platform } from '../../platform';
import { findInPath } from '../core/helperPrograms';

/** The one that can use the graphics card, else the one that ships with this build, else the user's own. */
export function ollamaProgram(): string | null {
  const shipped = join(shippedOllamaDir(), programName());
  const withCuda = installedCudaPackBinDir();
  if (withCuda) return join(withCuda, programName());
  return existsSync(shipped) ? shipped : findInPath(programName());
}

export function shippedOllamaDir(): string {
  return join(platform.app.resourcesPath(), 'ollama', 'bin');
}

/** The release of the shipped program; empty when none ships. */
export function ollamaVersionTag(): string {
  return shippedText('ollama-ref.txt');
}

/** A file beside the shipped program; empty when there is none. */
export function shippedText(name: string): string {
  try {
    return readFileSync(join(shippedOllamaDir(), name), 'utf8').trim();
  } catch {
    return '';
  }
}

/** Holds the GPU speed-up packs (`cudaPack.ts`), each in a folder named after its release. */
export function cudaPacksDir(): string {
  return join(platform.app.userDataPath(), 'ollama-cuda');
}

/** Null unless the pack of the shipped program's release is installed. */
export function installedCudaPackBinDir(): string | null {
  const tag = ollamaVersionTag();
  if (process.platform !== 'win32' || !tag) return null;
  const folder = join(cudaPacksDir(), tag, 'bin');
  return existsSync(join(folder, programName())) ? folder : null;
}

function programName(): string {
  return process.platform === 'win32' ? 'ollama.exe' : 'ollama';
}
