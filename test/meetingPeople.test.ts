import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, sessionRow, startApp } from './app';
import { makeProfile, sessionFolder, writeMeeting } from './profile';

// Who was at a meeting, as its page shows and changes it.

let app: RunningApp | undefined;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

const read = async (path: string) => JSON.parse(await readFile(path, 'utf8'));

test('a known alias is linked, a new name is created once, and the user can leave the meeting', async () => {
  userData = await makeProfile({ titles: ['Gate readers'], settings: { ownerPersonId: 'p0' } });
  await writeMeeting(userData);
  const at = '2026-01-01T00:00:00.000Z';
  const people = [
    { id: 'p0', name: 'Ingrid Solbakken' },
    { id: 'p1', name: 'Tomasz Wilk', aliases: ['Tom'] },
  ].map((person) => ({ ...person, createdAt: at, updatedAt: at }));
  await writeFile(join(userData, 'people.json'), JSON.stringify({ schemaVersion: 1, people }));
  app = await startApp({ userData });
  const page = app.window;
  await sessionRow(page, 'Gate readers').click();
  const head = page.getByRole('main').locator('header').first();
  await head.getByRole('button', { name: 'Ingrid Solbakken' }).first().waitFor();

  await head.getByRole('button', { name: '+ add', exact: true }).click();
  const field = page.getByRole('searchbox', { name: 'Search or create…' });
  await field.fill('tom');
  await page.keyboard.press('Enter');
  await expect.poll(() => field.inputValue()).toBe('');
  await page.keyboard.type('Åse Brekke');
  await page.getByRole('button', { name: 'Create “Åse Brekke” as person' }).click();
  await expect.poll(() => field.inputValue()).toBe('');
  await page.keyboard.press('Escape');
  await head.getByRole('button', { name: 'Tomasz Wilk' }).first().waitFor();
  await head.getByRole('button', { name: 'Åse Brekke' }).first().waitFor();
  const stored = (await read(join(userData, 'people.json'))).people;
  expect(stored.map(({ name }: { name: string }) => name)).toEqual([
    'Ingrid Solbakken',
    'Tomasz Wilk',
    'Åse Brekke',
  ]);

  await head.getByRole('button', { name: 'Ingrid Solbakken' }).first().hover();
  await head.getByRole('button', { name: 'Remove yourself from this meeting' }).click();
  await head.getByRole('button', { name: '+ add me' }).waitFor();
  expect(await head.getByRole('button', { name: 'Ingrid Solbakken' }).count()).toBe(0);
  const { items } = await read(join(sessionFolder(userData), 'mentions.json'));
  const present = items.filter(({ dismissed }: { dismissed?: boolean }) => !dismissed);
  expect(present.map(({ personId }: { personId: string }) => personId)).toEqual(['p1', 'p2']);
});
