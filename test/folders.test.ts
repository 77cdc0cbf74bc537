import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, sessionRow, startApp } from './app';
import { makeProfile, sessionFolder, sessionId, writeMeeting } from './profile';

// What a folder holds: its meetings, what is open in them, and what is found in them.

let app: RunningApp | undefined;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

test('a folder lists its subfolders too; a task ticked beside the list is ticked for good', async () => {
  userData = await makeProfile({ titles: ['Gate readers', 'Crew', 'Elsewhere'] });
  await writeMeeting(userData, { tasks: ['Order poles', 'Call Tomasz'] });
  await writeFolders(
    { id: 'f0', name: 'Coast', holds: [1] },
    { id: 'f1', name: 'Gates', parentId: 'f0', holds: [0] },
  );
  app = await startApp({ userData });
  const page = app.window;
  await page.getByRole('button', { name: /^Coast/ }).click();
  const main = page.getByRole('main');
  // They are from 2025.
  await main.getByRole('button', { name: 'All', exact: true }).click();
  await main.getByText('2 sessions', { exact: true }).waitFor();
  await main.getByText('Elsewhere').waitFor({ state: 'detached' });

  await main
    .getByTitle(/^Click to preview/)
    .filter({ hasText: 'Gate readers' })
    .click();
  await main.getByRole('checkbox', { name: 'Order poles' }).check();
  await expect
    .poll(async () =>
      JSON.parse(await readFile(join(sessionFolder(userData), 'tasks.json'), 'utf8')),
    )
    .toMatchObject({ items: [{ title: 'Order poles', done: true }, {}] });

  // Only what was said in this folder is found here, and a find opens where it was said.
  await main.getByRole('searchbox').fill('poles');
  await main.getByRole('button', { name: /I will order poles/ }).click();
  await page.getByRole('heading', { name: 'Gate readers' }).waitFor();
  await page.locator('[aria-current]', { hasText: 'I will order poles' }).waitFor();
});

test('a drop that could not be stored says so, and moves nothing', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeFolders(
    { id: 'f0', name: 'Coast', holds: [] },
    { id: 'f1', name: 'Gates', holds: [0] },
  );
  app = await startApp({ userData });
  const page = app.window;
  const rows = page.getByRole('list', { name: 'folders' }).getByRole('button');
  const row = (text: string) => rows.filter({ hasText: text });
  await row('Gates1').waitFor();
  await rm(join(userData, 'folders.json'));
  await mkdir(join(userData, 'folders.json'));

  await sessionRow(page, 'Gate readers').dragTo(row('Coast0'));
  await page.getByRole('navigation').getByRole('alert').waitFor();
  expect(await rows.filter({ hasText: /\d$/ }).allTextContents()).toEqual(['Coast0', 'Gates1']);
});

async function writeFolders(
  ...folders: { id: string; name: string; parentId?: string; holds: number[] }[]
): Promise<void> {
  const at = '2025-06-02T08:00:00.000Z';
  await writeFile(
    join(userData, 'folders.json'),
    JSON.stringify({
      schemaVersion: 1,
      folders: folders.map(({ id, name, parentId = null, holds }) => ({
        ...{ id, name, parentId, kind: 'manual', space: 'business', createdAt: at, updatedAt: at },
        sessionIds: holds.map((number) => sessionId(number)),
      })),
    }),
  );
}
