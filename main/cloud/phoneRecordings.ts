import { randomBytes } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { z } from 'zod';
import { can } from '../../shared/editions';
import { codeOf } from '../../shared/failures';
import { MobileRecordingRecord, RECORDING_SYNC_KIND } from '../../shared/records';
import type { Space } from '../../shared/session';
import { LanguageCode } from '../../shared/settings';
import { accountToken } from '../core/accountToken';
import { exists } from '../core/files';
import { helperInstalled } from '../core/helperPrograms';
import { emitEvent } from '../core/ipc';
import { getSettings } from '../core/settings';
import { importMediaSession } from '../recording/importMedia';
import { transcribeSession } from '../recording/transcription/transcribe';
import { addSessionToFolder, readFolders } from '../store/folders';
import { changeJson, now, readJson, sessionDir, userDataFile } from '../store/foundations';
import { askService } from './services';
import type { SyncItem } from './sync/transport';

// What the user has recorded with the phone becomes a session here. Sync tells of a recording; its
// sound lies with the media service.

const MOST_ATTEMPTS = 5;
const LONGEST_DOWNLOAD_MS = 30 * 60_000;

/** Hears what became of each recording: `imported`, or `failed` for good. */
type TellPhone = (record: MobileRecordingRecord) => Promise<void>;

// ---- Recordings that wait

const PendingFile = z.object({
  schemaVersion: z.literal(1),
  pending: z.array(z.object({ record: MobileRecordingRecord, attempts: z.int().nonnegative() })),
});
type PendingFile = z.infer<typeof PendingFile>;
type Pending = PendingFile['pending'];

/** Takes the new recordings out of what the other devices have sent. */
export async function queuePulledRecordings(items: SyncItem[]): Promise<void> {
  const news = items.flatMap(({ kind, id, data, deleted }) => {
    if (kind !== RECORDING_SYNC_KIND || deleted) return [];
    const { data: record } = MobileRecordingRecord.safeParse(data);
    const isNew = record?.status === 'uploaded' && record.sessionId === id;
    return isNew ? [{ record, attempts: 0 }] : [];
  });
  if (news.length === 0) return;
  const ids = new Set(news.map(({ record }) => record.sessionId));
  await changePending((pending) => [
    ...pending.filter(({ record }) => !ids.has(record.sessionId)),
    ...news,
  ]);
}

/** With another account signed in, nobody would find them. */
export async function forgetPendingRecordings(): Promise<void> {
  await changePending(() => []);
}

function changePending(change: (pending: Pending) => Pending) {
  return changeJson(
    pendingPath(),
    PendingFile,
    (): PendingFile => ({ schemaVersion: 1, pending: [] }),
    (file) => ({ ...file, pending: change(file.pending) }),
  );
}

function pendingPath(): string {
  return userDataFile('sync-recordings.json');
}

// ---- Importing them

let pass: Promise<void> | undefined;

/** Goes once through all that wait. Never fails. */
export function importPendingRecordings(tellPhone: TellPhone): Promise<void> {
  pass ??= importAll(tellPhone)
    .catch((error) => console.error(`[phone] import of recordings failed: ${error}`))
    .finally(() => {
      pass = undefined;
    });
  return pass;
}

/** Only a failure that lies with the recording itself is an attempt. */
type Outcome = 'imported' | 'signed out' | 'not now' | { error: string; isFinal?: boolean };

async function importAll(tellPhone: TellPhone): Promise<void> {
  // Without a converter every attempt would fail, and the last one is final.
  if (!can('mediaUpload') || !helperInstalled('afconvert')) return;
  const token = await accountToken();
  const read = await readJson(pendingPath(), PendingFile);
  if (!token || read.state !== 'ok') return;
  for (const { record, attempts } of read.value.pending) {
    const { sessionId } = record;
    if ((await accountToken()) !== token) return;
    const outcome = await importRecording(record, token);
    if (outcome === 'signed out') return;
    if (outcome === 'not now') continue;
    if (outcome === 'imported') {
      await tellPhone({ ...record, status: 'imported', importedAt: now(), error: undefined });
    } else if (outcome.isFinal || attempts + 1 >= MOST_ATTEMPTS) {
      await tellPhone({ ...record, status: 'failed', error: outcome.error });
    } else {
      await changePending((pending) =>
        pending.map((one) =>
          one.record.sessionId === sessionId ? { ...one, attempts: attempts + 1 } : one,
        ),
      );
      continue;
    }
    await changePending((pending) => pending.filter((one) => one.record.sessionId !== sessionId));
  }
}

async function importRecording(record: MobileRecordingRecord, token: string): Promise<Outcome> {
  const { sessionId } = record;
  if (await exists(join(sessionDir(sessionId), 'session.json'))) return 'imported';
  const path = join(tmpdir(), `orbelo-${sessionId}-${randomBytes(4).toString('hex')}.m4a`);
  try {
    const failed = await download(record, token, path);
    if (failed) return failed;
    await makeSession(record, path);
  } catch (error) {
    console.warn(`[phone] recording ${sessionId}: ${error}`);
    const code = codeOf(error);
    if (code === 'media-silent') return { error: 'no_audio', isFinal: true };
    return code === 'ENOSPC' || code === 'EDQUOT' ? 'not now' : { error: 'import_failed' };
  } finally {
    await rm(path, { force: true }).catch(() => {});
  }
  emitEvent('sessions:changed', { sessionId });
  transcribeLater(sessionId);
  return 'imported';
}

/** Undefined when the whole sound lies at the path. */
async function download(
  { sessionId, bytes }: MobileRecordingRecord,
  token: string,
  path: string,
): Promise<Outcome | undefined> {
  try {
    const response = await askService('media', `/v1/media/blob/${sessionId}/audio`, {
      token,
      signal: AbortSignal.timeout(LONGEST_DOWNLOAD_MS),
    });
    if (response.status === 401) return 'signed out';
    if (response.status >= 500 || response.status === 429) return 'not now';
    if ([404, 410].includes(response.status)) return { error: 'not_found', isFinal: true };
    if (response.ok && response.body) {
      // The stream of Node's own fetch, which goes by the browser's type.
      const sound = response.body as ReadableStream;
      await pipeline(Readable.fromWeb(sound), createWriteStream(path));
      const { size } = await stat(path);
      if (bytes === 0 || size === bytes) return undefined;
    }
  } catch (error) {
    // The service is out of reach, or the disk full.
    console.warn(`[phone] download of ${sessionId}: ${error}`);
    return 'not now';
  }
  return { error: 'download_failed' };
}

async function makeSession(record: MobileRecordingRecord, path: string): Promise<void> {
  const { sessionId, title, type, folderId, recordedAt, deviceName } = record;
  const { folders } = await readFolders();
  const folder = folders.find(({ id, kind }) => id === folderId && kind === 'manual');
  const space: Space = folder?.space ?? (type === 'lecture' ? 'study' : 'business');
  const language = LanguageCode.safeParse(record.language).data;
  const origin = { kind: 'phone-recording', deviceName, recordedAt, importedAt: now() };
  await importMediaSession(
    path,
    { title, startedAt: recordedAt, space, ...(language && { language }) },
    {
      id: sessionId,
      addFiles: (folder) => writeFile(join(folder, 'origin.json'), JSON.stringify(origin, null, 2)),
    },
  );
  if (folder) await addSessionToFolder(folder.id, sessionId).catch(() => {});
}

// ---- Transcribing them

let transcriptions: Promise<void> = Promise.resolve();

/** One after the other: each takes all of the computer. */
function transcribeLater(sessionId: string): void {
  transcriptions = transcriptions.then(async () => {
    try {
      await transcribeSession(sessionId);
    } catch (error) {
      console.warn(`[phone] transcription of ${sessionId}: ${error}`);
      emitEvent('sessions:changed', { sessionId });
      return;
    }
    emitEvent('sessions:changed', { sessionId });
    const { summarize = true, extract = true } = (await getSettings()).recordingAutoPipeline ?? {};
    emitEvent('recording:afterStopPipeline', {
      sessionId,
      afterStop: { transcribe: false, summarize, extract },
      language: null,
    });
  });
}
