import { readFile, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { emitEvent } from '../core/ipc';
import { createFolder, deleteFolder } from '../store/folders';
import { userDataFile } from '../store/foundations';
import { writeSession } from '../store/testSessions';
import { type FolderView, getCached } from './folderViewCache';
import { artifact } from './testArtifacts';

vi.mock('../core/ipc', { spy: true });

/** For a busy computer. */
const LONG_MS = 10_000;

let folderId: string;
let compute: ReturnType<typeof vi.fn<() => Promise<number>>>;
let view: FolderView<number>;

beforeEach(async () => {
  await writeSession('one', { title: 'One' });
  const init = { name: 'Course', kind: 'manual', space: 'study' } as const;
  folderId = (await createFolder({ ...init, sessionIds: ['one'] })).id;
  compute = vi.fn();
  view = { key: 'study', event: 'study', sessionFiles: [], compute };
  vi.mocked(emitEvent).mockClear();
});

/** Cards change without a word in any list of the session. */
async function changeCards(front: string): Promise<void> {
  await writeSession(
    'one',
    { title: 'One' },
    {
      'flashcards.json': artifact('one', 'flashcards', [{ front }]),
    },
  );
}

test('answers at once, and tells the windows when something newer is there', async () => {
  compute.mockResolvedValueOnce(1).mockResolvedValue(2);
  expect(await getCached(view, folderId)).toBe(1);
  expect(await getCached(view, folderId, { fresh: true })).toBe(1);
  expect(compute).toHaveBeenCalledTimes(1);
  await changeCards('a');
  expect(await getCached(view, folderId)).toBe(1);
  await vi.waitFor(
    () => expect(emitEvent).toHaveBeenCalledWith('folder:viewUpdated', { folderId, view: 'study' }),
    LONG_MS,
  );
  expect(await getCached(view, folderId, { fresh: true })).toBe(2);

  // Changed, but with the same outcome.
  await changeCards('b');
  expect(await getCached(view, folderId, { fresh: true })).toBe(2);
  expect(compute).toHaveBeenCalledTimes(3);
  expect(emitEvent).toHaveBeenCalledTimes(1);
});

test('a change while the view is computed is not missed', async () => {
  compute
    .mockImplementationOnce(async () => {
      await changeCards('meanwhile');
      void getCached(view, folderId);
      return 1;
    })
    .mockResolvedValueOnce(2);
  expect(await getCached(view, folderId)).toBe(1);
  await vi.waitFor(() => expect(emitEvent).toHaveBeenCalledTimes(1), LONG_MS);
  expect(await getCached(view, folderId)).toBe(2);
});

test('what changes with time is computed anew when its time has come, and the windows hear of it', async () => {
  const until = vi.fn().mockResolvedValueOnce(new Date(Date.now() + 20).toISOString());
  compute.mockResolvedValueOnce(1).mockResolvedValueOnce(2);
  view = { ...view, until };
  expect(await getCached(view, folderId)).toBe(1);
  await vi.waitFor(() => expect(emitEvent).toHaveBeenCalledTimes(1), LONG_MS);
  expect(await getCached(view, folderId, { fresh: true })).toBe(2);
  expect(compute).toHaveBeenCalledTimes(2);
});

test('a failure leaves the last view, unless there is none or a fresh one is asked for', async () => {
  const failure = new Error('no disk');
  compute.mockRejectedValueOnce(failure).mockResolvedValueOnce(1).mockRejectedValue(failure);
  await expect(getCached(view, folderId)).rejects.toThrow('no disk');
  expect(await getCached(view, folderId)).toBe(1);
  await changeCards('a');
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await getCached(view, folderId)).toBe(1);
  await vi.waitFor(
    () => expect(log).toHaveBeenCalledWith('[folderCache] study failed: Error: no disk'),
    LONG_MS,
  );
  await expect(getCached(view, folderId, { fresh: true })).rejects.toThrow('no disk');
});

test('a damaged file is made anew, and goes with its folder', async () => {
  const path = userDataFile('folder-study-cache', `${folderId}.json`);
  compute.mockResolvedValue(1);
  await getCached(view, folderId);
  await vi.waitFor(async () => expect(await readFile(path, 'utf8')).toContain('"data":1'), LONG_MS);
  await deleteFolder(folderId);
  await expect(readFile(path)).rejects.toThrow('ENOENT');

  await writeFile(path, '{"schemaVersion": 1, "entries"');
  expect(await getCached(view, folderId)).toBe(1);
});
