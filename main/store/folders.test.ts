import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { gatherCarryOver, lensConfigForSession, resolveFolderMembers } from './folderMembers';
import {
  addSessionToFolder,
  clearLensReferences,
  createFolder,
  deleteFolder,
  detachSessionFromSpaceMismatchedFolders,
  type Folder,
  moveFolder,
  type NewFolder,
  readFolders,
  renameFolder,
  setFolderAllowedLenses,
  setFolderDefaultLens,
  updateDynamicMatch,
} from './folders';
import { sessionsRoot, userDataFile } from './foundations';
import { document, writeSession } from './testSessions';

const path = userDataFile('folders.json');
const manual = (name: string, more: Partial<NewFolder> = {}) =>
  createFolder({ name, kind: 'manual', space: 'business', ...more });
const dynamic = (anyTags: string[]) =>
  createFolder({ name: 'tagged', kind: 'dynamic', space: 'business', match: { anyTags } });
const filed = async () =>
  (await readFolders()).folders.map((folder) => folder.kind === 'manual' && folder.sessionIds);

beforeEach(async () => {
  await rm(path, { force: true });
  await rm(sessionsRoot(), { recursive: true, force: true });
});

test('a folder is not moved where it cannot be', async () => {
  await manual('f0');
  await manual('f1', { parentId: 'f0' });
  await manual('f2', { parentId: 'f1', space: 'study' });
  await manual('f3', { space: 'study' });
  await dynamic(['a']);
  for (const [folderId, parentId, words] of [
    ['f9', 'f9', 'folder f9 not found'],
    ['f4', null, 'only manual folders can be moved'],
    ['f0', 'f0', 'cannot nest a folder under itself'],
    ['f0', 'f9', 'parent folder f9 not found'],
    ['f0', 'f4', 'only manual folders may contain subfolders'],
    ['f0', 'f3', 'cannot move a folder into another space'],
    ['f0', 'f2', 'cannot move a folder under one of its descendants'],
  ] as const) {
    await expect(moveFolder(folderId, parentId)).rejects.toThrow(words);
  }
  expect(await moveFolder('f2', 'f0')).toMatchObject({ parentId: 'f0', space: 'business' });
  expect(await moveFolder('f2', null)).toMatchObject({ parentId: null });
});

test('children of a deleted folder move up, and its id with files left behind is not used again', async () => {
  await manual('top');
  await manual('middle', { parentId: 'f0' });
  await manual('leaf', { parentId: 'f1' });
  await deleteFolder('f1');
  expect((await readFolders()).folders).toMatchObject([{ id: 'f0' }, { id: 'f2', parentId: 'f0' }]);
  await deleteFolder('f2');
  await mkdir(userDataFile('folder-quiz'), { recursive: true });
  await writeFile(userDataFile('folder-quiz', 'f2-bank.json'), '{}');
  expect((await manual('next')).id).toBe('f3');
  await rm(userDataFile('folder-quiz'), { recursive: true });
});

test('a session lies in one manual folder only', async () => {
  await manual('a', { sessionIds: ['s1', 's1', 's2'] });
  await manual('b', { sessionIds: ['s2'] });
  expect(await filed()).toEqual([['s1'], ['s2']]);
  await addSessionToFolder('f1', 's1');
  expect(await filed()).toEqual([[], ['s2', 's1']]);
  await detachSessionFromSpaceMismatchedFolders('s1', 'study');
  expect(await filed()).toEqual([[], ['s2']]);
  await dynamic(['a']);
  await expect(addSessionToFolder('f2', 's1')).rejects.toThrow(
    'cannot add session to a dynamic folder',
  );
});

test('the tags of a dynamic folder are cleaned, and at least one is needed', async () => {
  const folder = await dynamic([' Hiring', 'hiring', '']);
  expect(folder).toMatchObject({ match: { anyTags: ['hiring'] } });
  await expect(updateDynamicMatch('f0', { allTags: [' '] })).rejects.toThrow(
    'dynamic folder must specify allTags or anyTags',
  );
  await expect(renameFolder('f0', '  ')).rejects.toThrow('folder name cannot be empty');
});

test('members of a folder include those of its subfolders, in the order of the session list', async () => {
  await writeSession('one', { startedAt: '2026-01-01T09:00:00Z', tags: ['law', 'exam'] });
  await writeSession('two', { startedAt: '2026-01-02T09:00:00Z', tags: ['law'] });
  await manual('top', { sessionIds: ['one', 'deleted'] });
  await manual('below', { parentId: 'f0', sessionIds: ['two'] });
  await createFolder({
    name: 'tagged',
    kind: 'dynamic',
    space: 'business',
    match: { allTags: ['Law', 'exam'] },
  });
  const ids = async (folderId: string) =>
    (await resolveFolderMembers(folderId)).map(({ sessionId }) => sessionId);
  expect([await ids('f0'), await ids('f1'), await ids('f2'), await ids('f9')]).toEqual([
    ['two', 'one'],
    ['two'],
    ['one'],
    [],
  ]);
});

test('folders hand their lenses down, and a deleted lens is forgotten', async () => {
  await manual('top');
  await manual('middle', { parentId: 'f0' });
  await manual('home', { parentId: 'f1', sessionIds: ['s1'] });
  expect(await lensConfigForSession('s1')).toEqual({
    defaultLensId: null,
    allowedLensIds: ['meetings'],
  });
  await setFolderDefaultLens('f0', 'student');
  await setFolderAllowedLenses('f0', ['legal', ' ', 'legal']);
  await setFolderDefaultLens('f1', 'intake');
  await setFolderAllowedLenses('f2', ['student', 'legal']);
  expect(await lensConfigForSession('s1')).toEqual({
    defaultLensId: 'intake',
    allowedLensIds: ['intake', 'legal', 'student'],
  });
  await clearLensReferences('intake');
  await clearLensReferences('legal');
  expect(await lensConfigForSession('s1')).toEqual({
    defaultLensId: 'student',
    allowedLensIds: ['student'],
  });
  expect(JSON.parse(await readFile(path, 'utf8')).folders[0]).not.toHaveProperty('allowedLensIds');
});

test('a file from before spaces existed reads as business, and a cycle in it ends nothing', async () => {
  const folder = (id: string, parentId?: string) => ({
    id,
    name: id,
    kind: 'manual',
    sessionIds: ['s1'],
    parentId,
  });
  await writeFile(
    path,
    JSON.stringify({
      schemaVersion: 2,
      folders: [folder('f0', 'f1'), folder('f1', 'f0'), folder('f2')],
    }),
  );
  const { folders } = await readFolders();
  expect(folders.map(({ space }: Folder) => space)).toEqual(['business', 'business', 'business']);
  expect(folders[2]).toMatchObject({ parentId: null });
  await resolveFolderMembers('f0');
  await lensConfigForSession('s1');
  await renameFolder('f2', 'renamed');
  expect(JSON.parse(await readFile(path, 'utf8'))).toMatchObject({
    schemaVersion: 3,
    folders: [{}, {}, { name: 'renamed', space: 'business' }],
  });
});

test('a damaged file reads as empty, and the first change keeps a copy of it', async () => {
  await writeFile(path, '{"folders": [precious');
  expect((await readFolders()).folders).toEqual([]);
  await manual('new');
  const copies = (await readdir(userDataFile())).filter((name) => name.includes('.invalid-'));
  expect(await readFile(userDataFile(copies[0]!), 'utf8')).toContain('precious');
});

test('open tasks are carried over from the newest sessions of the same folder', async () => {
  const tasks = (id: string, count: number) => ({
    'tasks.json': document(id, {
      items: Array.from({ length: count }, (_, index) => ({
        id: `t${index}`,
        title: `${id} ${index}`,
        sources: [],
        reviewed: true,
        done: index === 0,
      })),
    }),
  });
  await writeSession('now', { tags: ['a'] });
  await writeSession('newest', { startedAt: '2026-03-01T09:00:00Z' }, tasks('newest', 4));
  await writeSession(
    'older',
    { startedAt: '2026-02-01T09:00:00Z', tags: ['a'] },
    tasks('older', 20),
  );
  await writeSession('unrelated', { startedAt: '2026-04-01T09:00:00Z' }, tasks('unrelated', 4));
  await writeSession('damaged', { tags: ['a'] }, { 'tasks.json': '{' });
  expect(await gatherCarryOver('now')).toEqual([]);
  await manual('filed', { sessionIds: ['now', 'newest'] });
  await dynamic(['a']);
  const carried = await gatherCarryOver('now');
  expect(carried.map(({ title }) => title)).toEqual([
    ...[1, 2, 3].map((index) => `newest ${index}`),
    ...[1, 2, 3, 4, 5, 6, 7].map((index) => `older ${index}`),
  ]);
});
