import { createHash, type Hash } from 'node:crypto';
import { type FileHandle, mkdir, open, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { platform } from '../../../platform';
import { BUILD } from '../../../shared/build';
import type { EventPayload } from '../../../shared/events';
import { failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import type { ModelId } from '../../../shared/settings';
import { MODEL_CATALOG } from '../../../shared/speechModels';
import { moveIntoPlace } from '../../core/files';
import { createListeners } from '../../core/listeners';
import { modelPath, SMALLEST_MODEL_BYTES } from './modelFiles';

export type ModelDownloadProgress = EventPayload<'whisper:modelDownloadProgress'>;

const REPORT_EVERY_BYTES = 256 * 1024;
const SILENT_MS = 60_000;
const PROBE_MS = 20_000;

const running = new Map<ModelId, AbortController>();
const reports = createListeners<ModelDownloadProgress>();

export const onModelDownloadProgress = reports.add;

/** Installs a model, whole and with the announced content, or leaves nothing behind. */
export async function downloadModel(id: ModelId): Promise<void> {
  if (running.has(id)) throw new Error(`already downloading ${id}`);
  const cancel = new AbortController();
  running.set(id, cancel);
  const { approxBytes } = MODEL_CATALOG[id];
  const temporaryPath = `${modelPath(id)}.tmp`;
  try {
    const { bytes, bytesTotal } = await fetchInto(temporaryPath, id, cancel.signal);
    await moveIntoPlace(temporaryPath, modelPath(id));
    reports.tell({ modelId: id, bytesDone: bytes, bytesTotal, finished: { ok: true, bytes } });
  } catch (problem) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    const error = messageOf(cancel.signal.aborted ? failure('cancelled') : problem);
    reports.tell({
      modelId: id,
      bytesDone: 0,
      bytesTotal: approxBytes,
      finished: { ok: false, error },
    });
    throw new Error(error);
  } finally {
    running.delete(id);
  }
}

export function cancelModelDownload(id: ModelId): void {
  running.get(id)?.abort();
}

async function fetchInto(path: string, id: ModelId, cancelled: AbortSignal) {
  const url = addressOf(id);
  const expectedHash = await announcedHash(url, cancelled);
  const stall = stallWatch();
  const signal = AbortSignal.any([cancelled, stall.signal]);
  try {
    // A compressed answer would have another length than the announced one.
    const headers = { 'accept-encoding': 'identity' };
    const response = await fetch(url, { headers, signal }).catch((error) => {
      throw failure('offline', `download ${id}: ${messageOf(error.cause ?? error)}`);
    });
    const { body } = response;
    if (!response.ok || !body) throw failure('offline', `download ${id}: HTTP ${response.status}`);
    const announced = Number(response.headers.get('content-length')) || null;
    const bytesTotal = announced ?? MODEL_CATALOG[id].approxBytes;

    await mkdir(dirname(path), { recursive: true });
    const file = await open(path, 'w');
    const hash = createHash('sha256');
    const { bytes, isWhole } = await receive(body, file, hash, (bytesDone) => {
      stall.goesOn();
      return { modelId: id, bytesDone, bytesTotal };
    }).finally(() => file.close());
    cancelled.throwIfAborted();

    if (!isWhole || (announced && bytes !== announced) || bytes < SMALLEST_MODEL_BYTES) {
      const expected = bytes === announced ? MODEL_CATALOG[id].approxBytes : bytesTotal;
      throw failure(
        'download-damaged',
        `download ${id}: short read — got ${bytes} bytes, expected ${expected}. The connection probably dropped mid-stream. Retry the download.`,
      );
    }
    const found = hash.digest('hex');
    if (expectedHash && found !== expectedHash) {
      throw failure(
        'download-damaged',
        `download ${id}: content hash mismatch — got ${found}, expected ${expectedHash}. The CDN served corrupt bytes. Retry the download.`,
      );
    }
    return { bytes, bytesTotal };
  } finally {
    stall.end();
  }
}

/** `isWhole` is false when the connection broke; a disk that takes no more is an error. */
async function receive(
  body: ReadableStream<Uint8Array>,
  file: FileHandle,
  hash: Hash,
  progress: (bytesDone: number) => ModelDownloadProgress,
): Promise<{ bytes: number; isWhole: boolean }> {
  const reader = body.getReader();
  let bytes = 0;
  let reported = 0;
  for (;;) {
    const part = await reader.read().catch(() => null);
    if (!part) return { bytes, isWhole: false };
    if (part.done) return { bytes, isWhole: true };
    hash.update(part.value);
    await file.writeFile(part.value);
    bytes += part.value.length;
    const record = progress(bytes);
    if (bytes - reported <= REPORT_EVERY_BYTES) continue;
    reported = bytes;
    reports.tell(record);
  }
}

/** The hub names a file's SHA-256 in its tag. Without one the length alone is checked. */
async function announcedHash(url: string, cancelled: AbortSignal): Promise<string | null> {
  const signal = AbortSignal.any([cancelled, AbortSignal.timeout(PROBE_MS)]);
  try {
    const { headers } = await fetch(url, { method: 'HEAD', redirect: 'manual', signal });
    const tag = headers.get('x-linked-etag') ?? headers.get('etag') ?? '';
    return /^(?:W\/)?"?([0-9a-f]{64})"?$/i.exec(tag)?.[1]?.toLowerCase() ?? null;
  } catch {
    return null;
  }
}

/** Aborts what has brought nothing for a minute. */
function stallWatch() {
  const controller = new AbortController();
  const timer = setTimeout(
    () => controller.abort(new Error('nothing came for a minute')),
    SILENT_MS,
  );
  return {
    signal: controller.signal,
    goesOn: () => void timer.refresh(),
    end() {
      clearTimeout(timer);
      controller.abort(); // a full disk or a refusal leaves an answer that nobody reads to its end
    },
  };
}

/** Developers and tests can take models from a server of their own. */
function addressOf(id: ModelId): string {
  const { url } = MODEL_CATALOG[id];
  const hub = platform.app.isPackaged ? undefined : process.env.ORBELO_MODEL_HUB;
  return hub ? url.replace(BUILD.modelHub, () => hub) : url;
}
