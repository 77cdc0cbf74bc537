import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { platform } from '../../../platform';
import { failure } from '../../../shared/failures';
import { WhisperkitModelId } from '../../../shared/settings';
import { helperInstalled, helperPath, runHelper } from '../../core/helperPrograms';
import { userDataFile } from '../../store/foundations';
import { BYTES_PER_SEC, wavHeader } from '../sound/wav';
import { programFailure } from './speechProgram';

/** Only macOS has the program. */
export function isWhisperkitInstalled(): boolean {
  return helperInstalled('whisperkit-cli');
}

export function whisperkitBinaryPath(): string {
  return helperPath('whisperkit-cli') ?? '';
}

export function requireWhisperkit(): void {
  if (isWhisperkitInstalled()) return;
  const words = `whisperkit-cli not found at ${whisperkitBinaryPath()}`;
  throw failure('speech-program-missing', words);
}

const PARTS = ['AudioEncoder.mlmodelc', 'MelSpectrogram.mlmodelc', 'TextDecoder.mlmodelc'];
const SMALLEST_WEIGHTS_BYTES = 1024;

/** Where the program itself puts a model. */
export function whisperkitModelDir(id: WhisperkitModelId): string {
  return join(whisperkitModelsFolder(), 'models/argmaxinc/whisperkit-coreml', id);
}

export async function listInstalledWhisperkitModels(): Promise<WhisperkitModelId[]> {
  const ids = WhisperkitModelId.options;
  const areInstalled = await Promise.all(ids.map(isModelInstalled));
  return ids.filter((_, i) => areInstalled[i]);
}

async function isModelInstalled(id: WhisperkitModelId): Promise<boolean> {
  const sizes = await Promise.all(
    PARTS.map((part) => sizeOf(join(whisperkitModelDir(id), part, 'weights/weight.bin'))),
  );
  return sizes.every((size) => size >= SMALLEST_WEIGHTS_BYTES);
}

export async function deleteWhisperkitModel(id: WhisperkitModelId): Promise<void> {
  await rm(whisperkitModelDir(id), { recursive: true, force: true }).catch(() => {});
}

interface Download {
  done: Promise<void>;
  listeners: ((bytes: number) => void)[];
}

const downloads = new Map<WhisperkitModelId, Download>();

/** Settles at once when the model is there, and joins a download that runs. */
export async function downloadWhisperkitModel(
  id: WhisperkitModelId,
  onProgress?: (bytes: number) => void,
): Promise<void> {
  let download = downloads.get(id);
  if (!download) {
    const listeners: Download['listeners'] = [];
    const tell = (bytes: number) => {
      for (const listener of listeners) listener(bytes);
    };
    download = { done: fetchModel(id, tell).finally(() => downloads.delete(id)), listeners };
    downloads.set(id, download);
  }
  if (onProgress) download.listeners.push(onProgress);
  await download.done;
}

async function fetchModel(id: WhisperkitModelId, tell: (bytes: number) => void): Promise<void> {
  if (await isModelInstalled(id)) return;
  requireWhisperkit();
  const silence = join(platform.app.tempPath(), `${randomUUID()}.wav`);
  const [, prefix, name] = /^([^_-]+)(?:_whisper|-whisper_distil)-(.+)$/.exec(id)!;
  const args = ['transcribe', '--audio-path', silence, '--model-prefix', prefix!, '--model', name!];
  const folder = whisperkitModelsFolder();
  args.push('--download-model-path', folder, '--download-tokenizer-path', folder);
  await mkdir(folder, { recursive: true });
  await writeFile(silence, Buffer.concat([wavHeader(HALF_SEC), Buffer.alloc(HALF_SEC)]));
  const stopWatching = await watchBytes(id, tell);
  try {
    const { stderr } = await runHelper('whisperkit-cli', args);
    if (await isModelInstalled(id)) return;
    throw programFailure('WhisperKit', 'model download failed', stderr);
  } finally {
    stopWatching();
    await rm(silence, { force: true });
  }
}

const HALF_SEC = BYTES_PER_SEC / 2;

/** The program reports no progress, so the files that grow are measured once a second. */
async function watchBytes(id: WhisperkitModelId, tell: (bytes: number) => void) {
  const before = new Set(await unfinishedFiles());
  let most = 0;
  const measure = async () => {
    const unfinished = (await unfinishedFiles()).filter((path) => !before.has(path));
    const files = [...(await filesIn(whisperkitModelDir(id))), ...unfinished];
    const sizes = await Promise.all(files.map(sizeOf));
    const bytes = sizes.reduce((sum, size) => sum + size, 0);
    most = Math.max(most, bytes);
    tell(most);
  };
  const timer = setInterval(measure, 1000);
  return () => clearInterval(timer);
}

/** macOS keeps what it downloads there until it is whole. */
async function unfinishedFiles(): Promise<string[]> {
  const names = await readdir(tmpdir()).catch(() => []);
  return names
    .filter((name) => name.startsWith('CFNetworkDownload'))
    .map((name) => join(tmpdir(), name));
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name));
}

function sizeOf(path: string): Promise<number> {
  return stat(path).then(
    ({ size }) => size,
    () => 0,
  );
}

export function whisperkitModelsFolder(): string {
  return userDataFile('whisperkit-models');
}
