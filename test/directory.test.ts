import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, sessionRow, startApp } from './app';
import { makeProfile, sessionFolder, sessionId, writeMeeting } from './profile';

// The address book: people, organisations and projects, and what ties them together.

let app: RunningApp | undefined;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

test('pictures are stored small: photos as squares, logos in their own shape', async () => {
  userData = await makeProfile();
  app = await startApp({ userData });
  const page = app.window;
  await page.getByRole('button', { name: 'People', exact: true }).click();
  await page.getByRole('button', { name: '+ Add person' }).click();
  await page.keyboard.type('Ad');
  await page.mouse.click(5, 300); // beside the dialog, which keeps what is written
  await page.keyboard.type('a');
  await pastePicture(page, 400, 300);
  await page.getByRole('dialog').locator('img').waitFor();
  await page.keyboard.press('Enter');
  await page.getByRole('main').getByText('Ada', { exact: true }).waitFor();
  await expect.poll(() => storedPicture(page)).toEqual([256, 256]);

  await page.getByRole('button', { name: 'Organisations' }).click();
  await page.getByRole('button', { name: '+ Add organisation' }).click();
  await page.keyboard.type('Kystlinjen');
  await pastePicture(page, 2000, 1000);
  await page.getByRole('dialog').locator('img').waitFor();
  await page.keyboard.press('Enter');
  await page
    .getByRole('main')
    .getByRole('button', { name: /^Kystlinjen/ })
    .click();
  await expect.poll(() => storedPicture(page)).toEqual([512, 256]);
});

test('a relation reads from both of its ends, and a role takes the place of its verb', async () => {
  userData = await makeProfile();
  await writeDirectory({ people: ['Ada Berg'], organisations: ['Kystlinjen'] });
  app = await startApp({ userData });
  const page = app.window;
  await page.getByRole('button', { name: 'People', exact: true }).click();
  await page.getByRole('main').getByText('Ada Berg').click();
  await page.getByRole('button', { name: '+ Link…' }).click();
  await page.keyboard.type('kyst');
  await page.getByRole('dialog').getByText('Kystlinjen').waitFor();
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Link', exact: true }).click();
  await page.getByRole('button', { name: 'Kystlinjen works at', exact: true }).click();

  const employee = page.getByRole('listitem').filter({ hasText: 'Ada Berg' });
  await employee.getByText('employs').waitFor();
  await employee.hover();
  await employee.getByRole('button', { name: /^Edit relation/ }).click();
  await page.getByLabel('Role').fill('CTO');
  await page.keyboard.press('Enter');
  await employee.getByText('CTO').waitFor();
  expect(await employee.getByText('employs').count()).toBe(0);
});

test('a person dropped on an organisation works there; with Alt one says what binds them', async () => {
  userData = await makeProfile();
  await writeDirectory({ people: ['Ada Berg', 'Max Lie'], organisations: ['Kystlinjen'] });
  app = await startApp({ userData });
  const page = app.window;
  await page.getByRole('button', { name: 'People', exact: true }).click();
  const main = page.getByRole('main');
  const row = (name: string) => main.getByRole('listitem').filter({ hasText: name }).first();

  await row('Ada Berg').dragTo(row('Ada Berg'), { targetPosition: { x: 90, y: 20 } });
  const confirmation = main.getByText('Linked Ada Berg').first();
  const isConfirmed = confirmation.waitFor(); // it shows for a moment only
  await row('Ada Berg').dragTo(row('Kystlinjen'));
  await isConfirmed;
  const group = main.locator('section').filter({ hasText: 'Kystlinjen' });
  await group.getByRole('button', { name: 'Ada Berg', exact: true }).waitFor();
  await confirmation.waitFor({ state: 'detached' });

  await page.keyboard.down('Alt');
  await row('Max Lie').dragTo(group.getByRole('heading'));
  await page.keyboard.up('Alt');
  await page.getByRole('dialog').getByRole('combobox').click();
  await page.getByRole('option', { name: /^Founded/ }).click();
  await page.getByRole('button', { name: 'Link', exact: true }).click();
  await group.getByRole('button', { name: 'Max Lie', exact: true }).waitFor();
  expect(await storedRelations()).toEqual(['p0 works_at o0', 'p1 founded o0']);
});

test('the page of a person leads to where they were named, and to the people around them', async () => {
  userData = await makeProfile({ titles: ['Gate readers', 'Quays', 'Fares'] });
  await writeDirectory({ people: ['Ada Berg', 'Max Lie', 'Zoe Moe'], projects: ['Gates'] });
  await writeMeeting(userData, { lines: ['Good morning.', 'Hello.', 'Ada Berg has the key.'] });
  await writePeopleOf(0, 'p0', 'p1');
  await writePeopleOf(1, 'p0', 'p1');
  await writePeopleOf(2, 'p1', 'p2');
  const relation = { id: 'r0', type: 'leads', createdAt: '2026-01-01T00:00:00.000Z' };
  const ends = { aKind: 'person', aId: 'p0', bKind: 'project', bId: 'pr0' };
  await writeFile(
    join(userData, 'relations.json'),
    JSON.stringify({ schemaVersion: 1, relations: [{ ...relation, ...ends }] }),
  );
  app = await startApp({ userData });
  const page = app.window;
  const main = page.getByRole('main');
  const openAda = async () => {
    await page.getByRole('button', { name: 'People', exact: true }).click();
    await main.getByRole('button', { name: 'Ada Berg', exact: true }).click();
  };

  // A deleted project takes its relations along.
  await openAda();
  await main.getByRole('button', { name: 'Gates leads' }).click();
  await main.getByRole('button', { name: 'Edit', exact: true }).click();
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await main.getByRole('heading', { name: 'Projects' }).waitFor();
  await openAda();
  await main.getByText('Zoe Moe via Max Lie').waitFor();
  expect(await main.getByText('Gates').count()).toBe(0);
  await main.getByRole('button', { name: 'Co-meeting people 1' }).click();
  await main.getByText('Max Lie 2×').waitFor();
  await main.getByRole('button', { name: /^Quays 1 mention/ }).waitFor();

  await main.getByRole('searchbox').fill('key');
  await main.getByRole('button', { name: /Ada Berg has the key/ }).click();
  await page.getByRole('heading', { name: 'Gate readers' }).waitFor();
  await page.locator('[aria-current]', { hasText: 'has the key' }).waitFor();
});

test('a meeting dropped on a project belongs to it, and is searched there', async () => {
  userData = await makeProfile({ titles: ['Gate readers', 'Quays'] });
  await writeDirectory({ organisations: ['Kystlinjen'], projects: ['Fares', 'Gates'] });
  for (const number of [0, 1]) {
    await writeMeeting(
      userData,
      { lines: ['Good morning.', 'Hello.', 'We have the key.'] },
      number,
    );
  }
  // Of an earlier project of that name, which was deleted.
  await writeMentions(1, { kind: 'project', name: 'Gates', projectId: 'pr9' });
  app = await startApp({ userData });
  const page = app.window;
  const main = page.getByRole('main');
  const card = (name: string) => main.getByRole('listitem').filter({ hasText: name });

  // An organisation takes records, and no meetings.
  await page.getByRole('button', { name: 'Organisations' }).click();
  await main.getByRole('button', { name: 'Name', exact: true }).click();
  await sessionRow(page, 'Quays').dragTo(card('Kystlinjen'));
  await main.getByRole('button', { name: 'Kystlinjen', exact: true }).click();
  await main.getByText('No meetings mention Kystlinjen yet.').waitFor();

  await page.getByRole('button', { name: 'Projects', exact: true }).click();
  await sessionRow(page, 'Quays').dragTo(card('Gates'));
  await card('Gates').getByText('Linked meeting → Gates').waitFor();
  await card('Gates')
    .getByRole('button', { name: /^Meetings 1/ })
    .click();
  await card('Gates')
    .getByRole('button', { name: /^Quays/ })
    .waitFor();
  await main.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Most meetings' }).click();
  await expect.poll(() => main.locator('li[draggable] b').first().textContent()).toBe('Gates');

  await card('Gates').getByRole('button', { name: 'Gates', exact: true }).click();
  await main.getByRole('searchbox').fill('key');
  const find = main.getByRole('button', { name: /We have the key/ });
  await find.waitFor();
  expect(await find.count()).toBe(1);
  await find.click();
  await page.getByRole('heading', { name: 'Quays' }).waitFor();
  await page.locator('[aria-current]', { hasText: 'have the key' }).waitFor();

  // How much the cards show is still so after a restart.
  await app.stop();
  app = await startApp({ userData });
  await app.window.getByRole('button', { name: 'Organisations' }).click();
  await app.window
    .getByRole('main')
    .getByRole('button', { name: 'Name', exact: true, pressed: true })
    .waitFor();
});

test('whoever was met in a project is linked from its card', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeDirectory({ people: ['Ada Berg', 'Max Lie'], projects: ['Gates'] });
  await writePeopleOf(0, 'p0', 'p1');
  app = await startApp({ userData });
  const page = app.window;
  const main = page.getByRole('main');
  await page.getByRole('button', { name: 'Projects', exact: true }).click();
  await sessionRow(page).dragTo(main.getByRole('listitem').filter({ hasText: 'Gates' }));
  await main.getByRole('button', { name: /^Meetings 1/ }).click();
  await main.getByText('Ada Berg 1×').hover();
  await main.getByRole('button', { name: 'Link as relation: Ada Berg' }).click();
  await page.getByRole('button', { name: 'Link', exact: true }).click();
  await main.getByRole('heading', { name: 'Linked', exact: true }).waitFor();
  await main.getByText('Linked Ada Berg → Gates').waitFor();
  await main.getByRole('button', { name: /^Meetings 1 Linked people 1/ }).waitFor();
  expect(await main.getByText('Ada Berg 1×').count()).toBe(0);
});

test('a type of relation is offered as soon as it is made; deleted, its relations stay', async () => {
  userData = await makeProfile();
  await writeDirectory({ people: ['Ada Berg', 'Max Lie'] });
  app = await startApp({ userData });
  const page = app.window;
  const main = page.getByRole('main');
  const openAda = async () => {
    await page.getByRole('button', { name: 'People', exact: true }).click();
    await main.getByRole('button', { name: 'Ada Berg', exact: true }).click();
  };
  const openTypes = async () => {
    await page.getByRole('button', { name: 'Settings', exact: true }).click();
    await main.getByRole('button', { name: 'Manage →' }).click();
  };
  await openAda(); // the types are known from here on
  await main.getByRole('button', { name: '+ Link…' }).waitFor();

  await openTypes();
  await main.getByRole('button', { name: '+ New type' }).click();
  await page.keyboard.type('Sails with');
  await page.getByLabel('Forward verb').fill('sails with');
  await page.getByLabel('Inverse verb').fill('takes along');
  await page.getByLabel('B kind').click();
  await page.getByRole('option', { name: 'Person' }).click();
  await page.getByRole('button', { name: 'Create' }).click();
  await main.getByText('sails_with').waitFor();

  await openAda();
  await main.getByRole('button', { name: '+ Link…' }).click();
  await page.getByRole('dialog').getByText('Max Lie').click();
  await page.getByRole('dialog').getByRole('combobox').click();
  await page.getByRole('option', { name: /^Sails with/ }).click();
  await page.getByRole('button', { name: 'Link', exact: true }).click();
  await main.getByRole('button', { name: 'Max Lie sails with' }).waitFor();

  await openTypes();
  const type = main.getByRole('listitem').filter({ hasText: 'sails_with' });
  await type.hover();
  await type.getByRole('button', { name: /^Delete/ }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await type.waitFor({ state: 'detached' });
  await openAda();
  await main.getByRole('button', { name: 'Max Lie sails_with' }).waitFor();
});

/** Who is linked to a meeting. */
function writePeopleOf(number: number, ...people: string[]): Promise<void> {
  const mentions = people.map((personId) => ({ kind: 'person', name: 'Somebody', personId }));
  return writeMentions(number, ...mentions);
}

async function writeMentions(number: number, ...mentions: object[]): Promise<void> {
  const items = mentions.map((mention, index) => ({
    ...{ id: `m${index}`, sources: ['u1'], reviewed: false },
    ...mention,
  }));
  await writeFile(
    join(sessionFolder(userData, number), 'mentions.json'),
    JSON.stringify({ schemaVersion: 1, sessionId: sessionId(number), items }),
  );
}

async function storedRelations(): Promise<string[]> {
  const file = await readFile(join(userData, 'relations.json'), 'utf8');
  const { relations } = JSON.parse(file) as { relations: Record<'aId' | 'type' | 'bId', string>[] };
  return relations.map(({ aId, type, bId }) => `${aId} ${type} ${bId}`);
}

/** Each record gets the number of its name as its id: p0, o0, pr0. */
async function writeDirectory(names: Record<string, string[]>): Promise<void> {
  const at = '2026-01-01T00:00:00.000Z';
  for (const [list, ofKind] of Object.entries(names)) {
    const prefix = list === 'projects' ? 'pr' : list[0];
    const records = ofKind.map((name, number) => ({
      ...{ id: `${prefix}${number}`, name, createdAt: at, updatedAt: at },
    }));
    const file = JSON.stringify({ schemaVersion: 1, [list]: records });
    await writeFile(join(userData, `${list}.json`), file);
  }
}

/** Into the field that has the focus. */
function pastePicture(page: Page, width: number, height: number): Promise<void> {
  return page.evaluate(
    async ([width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      canvas.getContext('2d')?.fillRect(0, 0, 9, 9);
      const picture = await new Promise<Blob>((resolve) => canvas.toBlob((png) => resolve(png!)));
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([picture], 'image.png', { type: 'image/png' }));
      const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      document.activeElement?.dispatchEvent(paste);
    },
    [width, height] as const,
  );
}

/** Width and height of the one picture on the page, as it comes from the disk. */
function storedPicture(page: Page): Promise<number[]> {
  return page
    .getByRole('main')
    .locator('img')
    .evaluateAll((pictures) =>
      pictures.flatMap((picture) => {
        const { naturalWidth, naturalHeight } = picture as HTMLImageElement;
        return [naturalWidth, naturalHeight];
      }),
    );
}
