import { execFile } from 'node:child_process';
import { cp, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import type { Folder } from '../store/folders';
import { offerLegalImport, planImport, runImport } from './legalImport';

vi.mock('../../shared/build', () => ({ BUILD: { edition: 'legal' } }));
const ask = vi.spyOn(platform.dialogs, 'message');

const MARKER = '.orbelo-legal-import-v1';
let source: string;
let target: string;

beforeEach(async () => {
  const profiles = await mkdtemp(join(tmpdir(), 'orbelo-profiles-'));
  [source, target] = [join(profiles, 'Orbelo'), join(profiles, 'Orbelo Legal')];
  vi.spyOn(platform.app, 'userDataPath').mockReturnValue(target);
  await mkdir(target);
  ask.mockReset().mockResolvedValue(0);
  const folder = (id: string, more: Partial<Folder>) => ({
    ...{ id, name: id, kind: 'manual', space: 'legal', parentId: null, sessionIds: [] },
    ...more,
  });
  await write('folders.json', {
    schemaVersion: 3,
    folders: [
      folder('f0', { space: 'business', sessionIds: ['office'] }),
      folder('f1', { sessionIds: ['filed', 'gone'], parentId: 'f0' }),
      folder('f2', { sessionIds: ['welcome'], parentId: 'f1' }),
    ],
  });
  await writeSession('office', 'business');
  await writeSession('filed', 'business');
  await writeSession('loose', 'legal');
  await writeSession('welcome', 'legal');
  await write('people.json', { people: ['Solveig'] });
  await write('settings.json', { theirs: true });
});

test('legal work comes across once, and its source stays as it is', async () => {
  const before = await contentOf(source);
  await cp(join(source, 'sessions/welcome'), join(target, 'sessions/welcome'), { recursive: true });
  await offerLegalImport();

  expect(await readdir(join(target, 'sessions'))).toEqual(['filed', 'loose', 'welcome']);
  expect(await readFile(join(target, 'sessions/filed/mic/000000.wav'), 'utf8')).toBe('sound');
  expect((await readdir(target)).sort()).toEqual([
    MARKER,
    'folders.json',
    'people.json',
    'sessions',
  ]);
  // The profile had a session "welcome" of its own.
  expect(await foldersOf(target)).toEqual([
    ['f1', null, ['filed']],
    ['f2', 'f1', []],
  ]);
  expect(await contentOf(source)).toEqual(before);
  await offerLegalImport();
  expect(ask.mock.calls.map(([{ kind }]) => kind)).toEqual(['question', 'information']);
});

test('an import that was cut off is offered again and completed, with nothing twice', async () => {
  const plan = await planImport(source);
  // Killed while it copied the second session.
  await runImport(source, target, { folders: [], sessionIds: ['filed'] });
  await mkdir(join(target, `${MARKER}.unfinished/half/mic`), { recursive: true });

  await offerLegalImport();
  expect(ask).toHaveBeenCalledTimes(2);
  expect(await readdir(join(target, 'sessions'))).toEqual(plan.sessionIds.toSorted());
  expect(await foldersOf(target)).toEqual([
    ['f1', null, ['filed']],
    ['f2', 'f1', ['welcome']],
  ]);
  expect(await readdir(target)).not.toContain(`${MARKER}.unfinished`);
});

test('what could not be copied is told, leaves no half behind and is offered again', async () => {
  const name = 'sessions/loose/pipe';
  await promisify(execFile)('mkfifo', [join(source, name)]); // nothing that could be copied
  await offerLegalImport();
  expect(ask.mock.lastCall![0].detail).toBe('legalImport.incomplete');
  expect(await readdir(join(target, 'sessions'))).toEqual(['filed', 'welcome']);
  expect(await readdir(join(target, `${MARKER}.unfinished`))).toEqual(['copied']);
  await rm(join(source, name));
  await offerLegalImport();
  expect(ask.mock.lastCall![0].detail).toBeUndefined();
  expect(await readdir(join(target, 'sessions'))).toEqual(['filed', 'loose', 'welcome']);
});

test.each([
  { answer: 1, hasSource: true, asked: 1 },
  { answer: 0, hasSource: false, asked: 0 },
])('asked $asked times, nothing is copied and nobody is asked again', async (given) => {
  ask.mockResolvedValue(given.answer);
  if (!given.hasSource) await rm(source, { recursive: true });
  await offerLegalImport();
  await offerLegalImport();
  expect(ask).toHaveBeenCalledTimes(given.asked);
  expect(await readdir(target)).toEqual([MARKER]);
});

async function write(name: string, content: unknown): Promise<void> {
  const path = join(source, name);
  await mkdir(join(path, '..'), { recursive: true });
  await writeFile(path, typeof content === 'string' ? content : JSON.stringify(content));
}

async function writeSession(id: string, space: string): Promise<void> {
  await write(`sessions/${id}/session.json`, {
    ...{ schemaVersion: 1, id, title: id, startedAt: '2026-01-01T09:00:00.000Z', status: 'ready' },
    ...{ sources: ['mic'], producedBy: 'orbelo@1.0.0', space },
  });
  await write(`sessions/${id}/mic/000000.wav`, 'sound');
}

async function foldersOf(profile: string) {
  const { folders } = JSON.parse(await readFile(join(profile, 'folders.json'), 'utf8'));
  return folders.map(({ id, parentId, sessionIds }: Record<string, unknown>) => [
    id,
    parentId,
    sessionIds,
  ]);
}

async function contentOf(profile: string): Promise<string[][]> {
  const files = await readdir(profile, { recursive: true, withFileTypes: true });
  return Promise.all(
    files
      .filter((file) => file.isFile())
      .map(async (file) => {
        const path = join(file.parentPath, file.name);
        return [path, await readFile(path, 'utf8')];
      }),
  );
}
