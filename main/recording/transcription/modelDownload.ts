import { mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { platform } from '../../../platform';
import { BUILD } from '../../../shared/build';
import type { EventPayload } from '../../../shared/events';
import { failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import type { ModelId } from '../../../shared/settings';
import { MODEL_CATALOG } from '../../../shared/speechModels';
import { download } from '../../core/download';
import { moveIntoPlace } from '../../core/files';
import { createListeners } from '../../core/listeners';
import { modelPath, SMALLEST_MODEL_BYTES } from './modelFiles';

export type ModelDownloadProgress = EventPayload<'whisper:modelDownloadProgress'>;

const REPORT_EVERY_BYTES = 256 * 1024;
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
  const { approxBytes } = MODEL_CATALOG[id];
  await mkdir(dirname(path), { recursive: true });
  const { bytes, announcedBytes, isWhole, sha256 } = await download(url, path, {
    what: `download ${id}`,
    signal: cancelled,
    reportEveryBytes: REPORT_EVERY_BYTES,
    onProgress: (bytesDone, bytesTotal = approxBytes) =>
      reports.tell({ modelId: id, bytesDone, bytesTotal }),
  });
  const bytesTotal = announcedBytes ?? approxBytes;
  if (!isWhole || bytes < SMALLEST_MODEL_BYTES) {
    const expected = bytes === announcedBytes ? approxBytes : bytesTotal;
    throw failure(
      'download-damaged',
      `download ${id}: short read — got ${bytes} bytes, expected ${expected}. The connection probably dropped mid-stream. Retry the download.`,
    );
  }
  if (expectedHash && sha256 !== expectedHash) {
    throw failure(
      'download-damaged',
      `download ${id}: content hash mismatch — got ${sha256}, expected ${expectedHash}. The CDN served corrupt bytes. Retry the download.`,
    );
  }
  return { bytes, bytesTotal };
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

/** Developers and tests can take models from a server of their own. */
function addressOf(id: ModelId): string {
  const { url } = MODEL_CATALOG[id];
  const hub = platform.app.isPackaged ? undefined : process.env.ORBELO_MODEL_HUB;
  return hub ? url.replace(BUILD.modelHub, () => hub) : url;
}
