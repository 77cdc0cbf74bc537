import { existsSync } from 'node:fs';
import { cp, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { BUILD } from '../../shared/build';
import type { ChannelReply } from '../../shared/contracts';
import type { EventPayload } from '../../shared/events';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { download } from '../core/download';
import { createListeners } from '../core/listeners';
import { extractZipTo } from '../core/zipReader';
import {
  cudaPacksDir,
  installedCudaPackBinDir,
  ollamaVersionTag,
  shippedOllamaDir,
  shippedText,
} from './ollamaProgram';
import { stopManagedOllama } from './ollamaServer';

// The GPU speed-up pack: a copy of the shipped model server with the libraries beside it that let it
// run models on an NVIDIA card. They are too large to ship with Orbelo, and only Windows needs them.

export const CUDA_PACK_APPROX_BYTES = 1_460_000_000;
const REPORT_EVERY_BYTES = 4 * 1024 * 1024;
const ARCHIVE = 'ollama-windows-amd64.zip';
const LIBRARIES = 'lib/ollama/cuda_v';

type Report = EventPayload<'ollamaCuda:downloadProgress'>;
type Progress = Pick<Report, 'bytesDone' | 'bytesTotal'>;

let running: AbortController | null = null;
const reports = createListeners<Report>();

export const onCudaPackProgress = reports.add;

export function cudaPackState(): ChannelReply<'ollamaCuda:status'>['state'] {
  if (process.platform !== 'win32') return 'unsupported';
  if (running) return 'downloading';
  if (installedCudaPackBinDir()) return 'installed';
  return nvidiaGpuPresent() && ollamaVersionTag() && archiveSha256() ? 'available' : 'unsupported';
}

function nvidiaGpuPresent(): boolean {
  return existsSync(join(process.env.SystemRoot || 'C:\\Windows', 'System32', 'nvml.dll'));
}

/** Ships beside the server. What can't be checked is never offered: its programs are run. */
function archiveSha256(): string | null {
  return /^[0-9a-f]{64}\b/i.exec(shippedText(`${ARCHIVE}.sha256`))?.[0].toLowerCase() ?? null;
}

/** Installs the pack whole, or leaves nothing behind. Its progress and its end are reported too. */
export async function downloadCudaPack(): Promise<void> {
  if (running) throw new Error('CUDA pack download already in progress');
  const state = cudaPackState();
  if (state !== 'available') throw new Error(`CUDA pack not downloadable (state: ${state})`);
  const cancel = new AbortController();
  running = cancel;
  const tag = ollamaVersionTag();
  const archive = join(cudaPacksDir(), `${tag}.zip.tmp`);
  const staging = join(cudaPacksDir(), `${tag}.tmp`);
  const removeUnfinished = () =>
    Promise.all([archive, staging].map((path) => rm(path, { recursive: true, force: true })));
  let progress: Progress = { bytesDone: 0, bytesTotal: CUDA_PACK_APPROX_BYTES };
  try {
    await mkdir(cudaPacksDir(), { recursive: true });
    await removeUnfinished();
    progress = await fetchArchive(tag, archive, cancel.signal, (next) => {
      progress = next;
      reports.tell({ phase: 'downloading', ...progress });
    });
    reports.tell({ phase: 'installing', ...progress });
    await cp(shippedOllamaDir(), join(staging, 'bin'), { recursive: true });
    await extractLibraries(archive, join(staging, 'bin'), cancel.signal);
    // Windows replaces no program that runs. The next chat starts the new one.
    await stopManagedOllama();
    await rm(join(cudaPacksDir(), tag), { recursive: true, force: true });
    await rename(staging, join(cudaPacksDir(), tag));
    await removeOtherPacks(tag);
    const { bytesTotal } = progress;
    const finished = { ok: true } as const;
    reports.tell({ phase: 'installing', bytesDone: bytesTotal, bytesTotal, finished });
  } catch (problem) {
    await removeUnfinished().catch(() => {});
    const error = cancel.signal.aborted ? 'cancelled' : messageOf(problem);
    console.error(`[cuda-pack] ${error}`);
    reports.tell({ phase: 'downloading', ...progress, finished: { ok: false, error } });
    throw problem;
  } finally {
    running = null;
  }
}

export function cancelCudaPackDownload(): void {
  running?.abort();
}

async function fetchArchive(
  tag: string,
  path: string,
  signal: AbortSignal,
  onProgress: (progress: Progress) => void,
): Promise<Progress> {
  const what = 'CUDA pack download';
  const { bytes, announcedBytes, isWhole, sha256 } = await download(packZipUrl(tag), path, {
    what,
    signal,
    reportEveryBytes: REPORT_EVERY_BYTES,
    onProgress: (bytesDone, bytesTotal = CUDA_PACK_APPROX_BYTES) =>
      onProgress({ bytesDone, bytesTotal }),
  });
  const bytesTotal = announcedBytes ?? CUDA_PACK_APPROX_BYTES;
  if (!isWhole) {
    throw failure(
      'download-damaged',
      `${what}: short read — got ${bytes} of ${bytesTotal} bytes. The connection probably dropped; retry the download.`,
    );
  }
  if (sha256 !== archiveSha256()) {
    throw failure('download-damaged', `${what}: not the expected file (SHA-256 ${sha256})`);
  }
  return { bytesDone: bytes, bytesTotal };
}

function packZipUrl(tag: string): string {
  return `${BUILD.codeHost}/ollama/ollama/releases/download/${tag}/${ARCHIVE}`;
}

async function extractLibraries(archive: string, binDir: string, signal: AbortSignal) {
  const libraries = { has: (name: string) => name.startsWith(LIBRARIES) };
  const { extracted } = await extractZipTo(archive, binDir, libraries, { signal });
  signal.throwIfAborted();
  if (extracted.size === 0) {
    throw new Error('CUDA pack install: no cuda_v* dirs found in the downloaded archive');
  }
}

/** Another one may still be in use, by a server that an earlier run has started: the next time, then. */
async function removeOtherPacks(tag: string): Promise<void> {
  const names = await readdir(cudaPacksDir()).catch(() => []);
  const others = names.filter((name) => name !== tag);
  await Promise.allSettled(
    others.map((name) => rm(join(cudaPacksDir(), name), { recursive: true, force: true })),
  );
}
