import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { chooseFile, type RunningApp, startApp } from './app';
import { writeDocument, writeLecture } from './lecture';
import { makeProfile, writeMeeting } from './profile';
import { type CloudService, startCloudService } from './standIn/cloud/service';

// Ada has a lecture about tides, and Ida learns with it on a computer of her own.

let cloud: CloudService;
let ada: string;
let ida: string;
let apps: RunningApp[] = [];

beforeEach(async () => {
  cloud = await startCloudService();
  const settings = { productMode: 'study' as const };
  ada = await makeProfile({ titles: ['Tides'], settings });
  ida = await makeProfile({ settings });
  await writeMeeting(ada);
  await writeDocument(ada, ['Good morning', 'The cat']);
  const fields = { front: 'When does it turn?', back: 'Late' };
  await writeLecture(ada, { flashcards: [{ fields, sources: ['u1'] }] });
});
afterEach(async () => {
  await Promise.all(apps.map((app) => app.stop()));
  apps = [];
  cloud.stop();
  for (const folder of [ada, ida]) await rm(folder, { recursive: true, force: true });
});

async function start(userData: string, options: { user?: string; args?: string[] } = {}) {
  const env = cloud.environment(options.user);
  const app = await startApp({ userData, env, args: options.args });
  apps.push(app);
  return app;
}

async function openLecture({ window }: RunningApp): Promise<Page> {
  await window
    .getByRole('button', { name: /^Tides/ })
    .first()
    .click();
  return window;
}

test('an exported lecture is opened as a file, and known when it comes again', async () => {
  const path = join(ada, 'tides.brivana');
  const sender = await openLecture(await start(ada));
  await sender.getByRole('button', { name: 'Export & share' }).click();
  await sender.getByRole('button', { name: 'Export lesson…' }).click();
  const save = sender.getByRole('dialog', { name: 'Export lesson' });
  await save.getByRole('textbox', { name: 'Name' }).fill(path);
  await save.getByRole('button', { name: 'Save' }).click();
  await sender.getByText(`Lesson saved: ${path}`).waitFor();

  const { window: page } = await start(ida, { args: ['gone.brivana', path] });
  const received = page.getByRole('dialog', { name: 'Lesson received' });
  await received.getByText('gone.brivana').waitFor();
  await page.keyboard.press('Escape');
  await received.getByText('tides.brivana').waitFor();
  await received.getByRole('combobox').and(page.locator(':focus-visible')).waitFor();
  await received.getByLabel('e.g. Biology 101').fill('Sea');
  await received.getByRole('button', { name: 'Add to Brivana' }).click();
  await page.getByRole('heading', { name: 'Tides', level: 1 }).waitFor();
  await page.getByRole('tab', { name: /^flashcards/i }).click();
  await page.getByText('When does it turn?').first().waitFor();
  await page.getByText('p. 2').first().waitFor();

  await page.getByRole('button', { name: 'Study Home' }).click();
  await page.getByRole('main').getByRole('button', { name: 'Add study material' }).click();
  const add = page.getByRole('dialog', { name: 'Add study material' });
  await add.getByLabel('e.g. Biology 101').fill('Sea');
  await add.getByRole('button', { name: 'Lesson', exact: true }).click();
  await chooseFile(page, path, () =>
    add.getByRole('button', { name: 'Choose a .brivana file or lesson folder' }).click(),
  );
  await add.getByRole('button', { name: 'Import lesson' }).click();
  await add.getByText('This lesson is already imported — Tides').waitFor();
  await add.getByRole('button', { name: 'Open existing' }).click();
  await page.getByRole('heading', { name: 'Sea', level: 1 }).waitFor();
});

test('a lecture is shared by its link, until that is revoked', async () => {
  const app = await start(ada, { user: 'ada' });
  const sender = await openLecture(app);
  await sender.getByRole('button', { name: 'Export & share' }).click();
  await sender.getByRole('button', { name: 'Share lesson…' }).click();
  const dialog = sender.getByRole('dialog', { name: 'Share lesson' });
  const recipients = dialog.getByLabel('Recipients');
  const many = Array.from({ length: 11 }, (_, index) => `s${index}@school.example`);
  await recipients.fill(`Ida, ${many}`);
  await recipients.press('Enter');
  await dialog.getByLabel('Message').focus();
  await dialog.getByText("These weren't added: s10@school.example").waitFor();
  await dialog.getByRole('button', { name: 'Cancel' }).click();
  await sender.getByRole('button', { name: 'Share lesson…' }).click();
  await recipients.fill('Ida@school.example');
  cloud.trouble = ({ method }) =>
    method === 'PUT' ? { status: 413, json: { error: 'too_large', limit: 1024 } } : undefined;
  await dialog.getByRole('button', { name: 'Send' }).click();
  await dialog.getByText('This lesson is too big to share (the limit is 1 KB).').waitFor();
  cloud.trouble = () => undefined;
  await dialog.getByRole('button', { name: 'Send' }).click();
  await dialog.getByText('Sent to 1 recipient').waitFor();
  await dialog.getByRole('button', { name: 'Close' }).last().click();
  const { to, link } = cloud.sharing.mails[0]!;
  expect(to).toBe('ida@school.example');

  const other = await start(ida, { args: [link] });
  const received = other.window.getByRole('dialog', { name: 'Lesson received' });
  await received.getByText('Shared by ada@example.org').waitFor();
  expect(cloud.requests.filter((request) => request.endsWith('/blob'))).toHaveLength(2); // uploads
  await received.getByLabel('e.g. Biology 101').fill('Sea');

  await sender.getByRole('button', { name: 'Settings' }).first().click();
  const shares = sender.getByRole('region', { name: 'My shares' });
  await shares.getByText('Revoked').waitFor(); // the one that was too large
  await shares.getByRole('button', { name: 'Revoke' }).click();
  await sender.getByRole('alertdialog').getByRole('button', { name: 'Revoke' }).click();
  await shares.getByText('Revoked').nth(1).waitFor();

  await received.getByRole('button', { name: 'Add to Brivana' }).click();
  await received.getByText('The sender has withdrawn this lesson.').waitFor();
  await received.getByRole('button', { name: 'Not now' }).click();
  await other.window.getByRole('button', { name: 'Settings' }).first().click();
  await other.window.getByText('Sign in to see the lessons you').waitFor();
  const secret = new URL(link).searchParams.get('k')!;
  for (const { log } of [app, other]) expect(log()).not.toContain(secret);
});
