import { readdir, rm } from 'node:fs/promises';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../../platform';
import { can } from '../../../shared/editions';
import { type CloudService, startCloudService } from '../../../test/standIn/cloud/service';
import * as ipc from '../../core/ipc';
import { sessionDir } from '../../store/foundations';
import { document, writeSession } from '../../store/testSessions';
import { signIn } from '../testCloud';
import { deliverArrivals, holdArrivals, lessonsFromArgv, takeSecondStart } from './arrivals';
import { fetchAndImportLesson, flushPendingLessons } from './incoming';
import { listShares, revokeShare, shareLesson } from './shares';

vi.mock('../../../shared/editions', { spy: true });

const SESSION = '20260101T090000-a1b2c3';
const request = { sessionId: SESSION, recipients: ['ida@school.example'], message: 'Hi' };

let service: CloudService;
beforeAll(async () => {
  service = await startCloudService();
  return () => service.stop();
});
beforeEach(async () => {
  service.trouble = () => undefined;
  service.requests = [];
  signIn(service, 'ada');
  // Some hundred kilobytes that can't be made smaller.
  const noise = Array.from({ length: 60_000 }, () => Math.random().toString(36).slice(2));
  const files = { 'transcript.json': document(SESSION, { speakers: [], utterances: [] }) };
  await writeSession(SESSION, { title: 'Boats' }, { ...files, 'summary.md': noise.join('') });
});

async function share() {
  const steps: string[] = [];
  const shared = await shareLesson(request, 'nb', ({ phase, pct }) =>
    steps.push(`${phase} ${pct}`),
  );
  return { ...shared, steps };
}

test('a lesson goes to a classmate by its link, once they agree', async () => {
  const { link, shareId, bytes, steps } = await share();
  expect([steps.slice(0, 3), steps.slice(-3)]).toEqual([
    ['packaging 0', 'packaging 100', 'uploading 0'],
    ['uploading 100', 'notifying 100', 'done 100'],
  ]);
  const sent = steps.slice(2, -2).map((step) => Number(step.split(' ')[1]));
  expect(sent.length).toBeGreaterThan(3);
  expect(sent).toEqual(sent.toSorted((a, b) => a - b));
  expect(service.sharing.mails).toEqual([{ to: 'ida@school.example', title: 'Boats', link }]);
  expect(service.sharing.shares.get(shareId)!.file).toHaveLength(bytes);

  // The classmate's computer.
  signIn(service);
  await rm(sessionDir(SESSION), { recursive: true });
  const events = vi.spyOn(ipc, 'emitEvent');
  service.requests = [];
  takeSecondStart(['--flag', link], '/');
  expect(flushPendingLessons()).toBe(1);
  await vi.waitFor(() => expect(events).toHaveBeenCalledWith('share:incoming', expect.anything()));
  const incoming = events.mock.lastCall![1] as { shareId: string; secret: string; meta: object };
  expect(incoming.meta).toMatchObject({ title: 'Boats', bytes, message: 'Hi' });
  expect(service.requests).toEqual([`GET /v1/share/${shareId}/meta`]);

  const { secret } = incoming;
  expect(await fetchAndImportLesson({ shareId, secret })).toMatchObject({ title: 'Boats' });
  const phases = events.mock.calls
    .filter(([name]) => name === 'share:incomingProgress')
    .map(([, payload]) => payload as { phase: string; bytesDone: number });
  expect(phases.at(-3)).toMatchObject({ phase: 'downloading', bytesDone: bytes });
  expect(phases.slice(-2).map(({ phase }) => phase)).toEqual(['importing', 'done']);

  service.sharing.shares.get(shareId)!.file![100]! ^= 1;
  await expect(fetchAndImportLesson({ shareId, secret })).rejects.toThrow('bad_hash');
  signIn(service, 'ada');
  await revokeShare(shareId);
  expect(await listShares()).toMatchObject([{ shareId, downloads: 2, revoked: true }]);
  await expect(fetchAndImportLesson({ shareId, secret })).rejects.toThrow('revoked');
  expect(await readdir(platform.app.tempPath())).toEqual([]);
});

test.each([
  [
    'refused',
    { status: 413, json: { ok: false, error: 'too_large', limit: 9 } },
    'too_large: limit=9',
    true,
  ],
  ['cut off', 'broken', 'network', false],
] as const)('a share whose upload is %s', async (_, trouble, reason, isRevoked) => {
  service.trouble = ({ method }) => (method === 'PUT' ? trouble : undefined);
  await expect(share()).rejects.toThrow(reason);
  expect([...service.sharing.shares.values()].at(-1)).toMatchObject({ revoked: isRevoked });
  expect(await readdir(platform.app.tempPath())).toEqual([]);
});

test('nobody is asked for the signed out, nor by the edition without a cloud', async () => {
  signIn(service);
  await expect(share()).rejects.toThrow('invalid_token: no_identity');
  await expect(listShares()).rejects.toThrow('invalid_token');
  signIn(service, 'ada');
  vi.mocked(can).mockReturnValue(false);
  await expect(share()).rejects.toThrow('bad_request: unsupported_edition');
  expect(await listShares()).toEqual([]);
  const link = { shareId: 'a'.repeat(22), secret: 'k'.repeat(16) };
  await expect(fetchAndImportLesson(link)).rejects.toThrow('invalid_link');
  holdArrivals();
  takeSecondStart([`brivana://import?s=${link.shareId}&k=${link.secret}`], '/');
  expect(deliverArrivals(() => {})).toBe(0);
  expect(service.requests).toEqual([]);
  vi.mocked(can).mockRestore();
});

const id = 'a'.repeat(22);
const link = { shareId: id, secret: 'k-_4567890123456' };
test.each([
  [` BRIVANA://Import?k=${link.secret}&s=${id} `, { kind: 'share', link }],
  [`brivana:import?s=${id}&k=${link.secret}`, { kind: 'share', link }],
  [`brivana:///import/?s=${id}&k=${link.secret}`, { kind: 'share', link }],
  [`brivana://export?s=${id}&k=${link.secret}`, undefined],
  [`brivana://import?s=${id}a&k=${link.secret}`, undefined],
  [`brivana://import?s=${id}&k=short`, undefined],
  ['week 1.Brivana', { kind: 'file', path: '/home/ida/week 1.Brivana' }],
  ['file:///tmp/week%201.brivana', { kind: 'file', path: '/tmp/week 1.brivana' }],
  ['file:///100%.brivana', { kind: 'file', path: '/home/ida/file:/100%.brivana' }],
  ['--open=a.brivana', undefined],
  ['notes.txt', undefined],
])('of a start with %s', (arg, arrival) => {
  expect(lessonsFromArgv([arg], '/home/ida')).toEqual(arrival ? [arrival] : []);
});

test('of several lessons opened together the window hears the first one last, and shows it on top', () => {
  holdArrivals();
  takeSecondStart(['a.brivana', '--new', 'b.brivana'], '/');
  const heard: unknown[] = [];
  deliverArrivals((arrival) => heard.push(arrival));
  expect(heard).toEqual(['/b.brivana', '/a.brivana'].map((path) => ({ kind: 'file', path })));
});
