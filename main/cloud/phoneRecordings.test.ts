import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { MobileRecordingRecord } from '../../shared/records';
import { installStandInModel, STAND_IN_RECOGNISER } from '../../test/standIn/recogniser';
import { say, speechSamples } from '../../test/standIn/speech';
import { emitEvent } from '../core/ipc';
import { wavHeader } from '../recording/sound/wav';
import { readTranscript } from '../recording/transcription/transcriptFile';
import { createFolder, readFolders } from '../store/folders';
import { sessionDir, userDataFile } from '../store/foundations';
import { listSessionMeta, readSession } from '../store/sessions';
import { importPendingRecordings, queuePulledRecordings } from './phoneRecordings';
import { cloudForTests } from './testCloud';

vi.mock('../core/ipc', { spy: true });

const service = cloudForTests();
beforeAll(async () => {
  await installStandInModel(userDataFile());
});
beforeEach(() => {
  vi.stubEnv('ORBELO_WHISPER_CLI', STAND_IN_RECOGNISER);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

function recording(sessionId: string, sound: Buffer): MobileRecordingRecord {
  service.media.blobs.set(`ada/${sessionId}/audio`, sound);
  return {
    ...{ schemaVersion: 1, sessionId, title: 'Tides', type: 'lecture', status: 'uploaded' },
    ...{ recordedAt: '2026-03-02T10:15:00.000Z', durationMs: 3000, bytes: sound.length },
    ...{ mime: 'audio/mp4', deviceName: 'Ada’s phone' },
  };
}

function spoken(text: string): Buffer {
  const samples = speechSamples(say(text, 0), 3);
  return Buffer.concat([wavHeader(samples.length), samples]);
}

function itemOf(record: MobileRecordingRecord) {
  return { kind: 'recording', id: record.sessionId, updatedAt: '', data: record };
}

/** What the phone is told in one pass. */
async function told(): Promise<MobileRecordingRecord[]> {
  const records: MobileRecordingRecord[] = [];
  await importPendingRecordings(async (record) => void records.push(record));
  return records;
}

/** Then the window is asked to have it read. */
function transcribed(sessionId: string): Promise<void> {
  const afterStop = { transcribe: false, summarize: true, extract: true };
  const asked = ['recording:afterStopPipeline', { sessionId, afterStop, language: null }];
  return vi.waitFor(() => expect(vi.mocked(emitEvent).mock.calls).toContainEqual(asked), 20_000);
}

test('a recording arrives once, whole after a broken line, in its folder, and is transcribed', async () => {
  const folder = await createFolder({ name: 'Oceans', kind: 'manual', space: 'study' });
  const sessionId = '20260302T101500-abc123';
  const sound = spoken('shall we begin');
  const record = { ...recording(sessionId, sound), folderId: folder.id };
  await queuePulledRecordings([itemOf(record), { ...itemOf(record), id: 'another' }]);

  service.trouble = () => 'broken';
  expect(await told()).toEqual([]);
  service.trouble = () => ({ file: sound.subarray(0, 5000) });
  expect(await told()).toEqual([]);
  expect(await listSessionMeta()).toEqual([]);

  service.trouble = () => undefined;
  const imported = { sessionId, status: 'imported', importedAt: expect.any(String) };
  expect(await told()).toMatchObject([imported]);
  expect(await readSession(sessionId)).toMatchObject({
    ...{ title: 'Tides', space: 'study', startedAt: record.recordedAt },
    endedAt: '2026-03-02T10:15:03.000Z',
  });
  expect(await readFile(join(sessionDir(sessionId), 'mic/000000.wav'))).toEqual(sound);
  expect(JSON.parse(await readFile(join(sessionDir(sessionId), 'origin.json'), 'utf8'))).toEqual({
    ...{ kind: 'phone-recording', deviceName: 'Ada’s phone', recordedAt: record.recordedAt },
    importedAt: expect.any(String),
  });
  expect((await readFolders()).folders).toMatchObject([{ sessionIds: [sessionId] }]);
  await transcribed(sessionId);
  expect((await readTranscript(sessionId))!.utterances[0]!.text).toBe('shall we begin');

  // The phone may tell of it again before it hears the outcome.
  expect(await told()).toEqual([]);
  await queuePulledRecordings([itemOf(record)]);
  expect(await told()).toMatchObject([imported]);
  expect(await listSessionMeta()).toHaveLength(1);
});

test('what can never be imported is told as failed: at once, or after five attempts', async () => {
  const gone = recording('20260302T101500-000001', Buffer.alloc(0));
  service.media.blobs.clear();
  const noise = recording('20260302T101500-000002', Buffer.from('no sound at all'));
  await queuePulledRecordings([itemOf(gone), itemOf(noise)]);
  expect(await told()).toMatchObject([{ ...gone, status: 'failed', error: 'not_found' }]);
  for (let attempt = 2; attempt < 5; attempt++) expect(await told()).toEqual([]);
  expect(await told()).toMatchObject([{ ...noise, status: 'failed', error: 'import_failed' }]);
  expect(await told()).toEqual([]);
});

test.each([
  { given: 'an account that is no longer accepted', id: '3', trouble: { status: 401, json: {} } },
  { given: 'a service out of reach', id: '4', trouble: 'broken' as const },
  { given: 'a service in trouble', id: '5', trouble: { status: 503, json: {} } },
])('$given costs no attempt', async ({ id, trouble }) => {
  const record = recording(`20260302T101500-00000${id}`, spoken('the tide turns'));
  await queuePulledRecordings([itemOf(record)]);
  service.trouble = () => trouble;
  for (let pass = 0; pass < 6; pass++) expect(await told()).toEqual([]);
  service.trouble = () => undefined;
  expect(await told()).toMatchObject([{ status: 'imported' }]);
  await transcribed(record.sessionId);
});
