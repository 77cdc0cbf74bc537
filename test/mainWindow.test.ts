import { readFile, rm } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { AxeResults } from 'axe-core';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import type { View } from '../renderer/data/views';
import { type RunningApp, sessionRow, startApp } from './app';
import { makeProfile } from './profile';

let app: RunningApp | null = null;
let userData: string;

afterEach(async () => {
  await app?.stop();
  app = null;
  await rm(userData, { recursive: true, force: true });
});

async function open(): Promise<Page> {
  await app?.stop();
  app = await startApp({ userData });
  await app.window.getByRole('main').waitFor();
  return app.window;
}

test('opens as it was left, and never shows another theme or language on the way', async () => {
  userData = await makeProfile();
  let page = await open();
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('radio', { name: /^dark/i }).click();
  await page.getByRole('combobox', { name: 'Language', exact: true }).click();
  await page.getByRole('option', { name: 'Norwegian' }).first().click();
  await page.getByRole('button', { name: 'Personer' }).click();
  await expect
    .poll(async () => JSON.parse(await readFile(`${userData}/settings.json`, 'utf8')))
    .toMatchObject({ themeMode: 'dark', uiLanguage: 'nb' });

  page = await open();
  await page.getByRole('heading', { name: 'Personer' }).waitFor();
  await page.getByRole('button', { name: 'Tilbake' }).click();
  await page.getByRole('heading', { name: 'Innstillinger' }).waitFor();

  await page.addInitScript(`
    const seen = (globalThis.seen = new Set());
    const look = () => {
      const { lang, dataset } = document.documentElement;
      seen.add([lang, dataset.theme, getComputedStyle(document.body).backgroundColor].join(' '));
      requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  `);
  await page.reload();
  await page.getByRole('heading', { name: 'Innstillinger' }).waitFor();
  const seen = await page.evaluate('[...seen]');
  expect(seen).toEqual(['nb dark rgb(27, 24, 23)']);
});

test('sessions and folders dropped on a folder are there at once, and after a restart', async () => {
  userData = await makeProfile({ titles: ['Gate readers', 'Stand-up'] });
  let page = await open();
  // The folder's own button, which shows its count; its tools stand beside it.
  const rows = () =>
    page.getByRole('list', { name: 'folders' }).getByRole('button').filter({ hasText: /\d$/ });
  const folder = (name: string) => rows().filter({ hasText: name });
  for (const name of ['Kystlinjen', 'Ports']) {
    await page.getByRole('button', { name: 'new folder' }).click();
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
    await folder(name).waitFor();
  }
  await sessionRow(page, 'Gate readers').dragTo(folder('Ports'));
  await folder('Ports1').waitFor();
  await folder('Ports').dragTo(folder('Kystlinjen'));
  await folder('Kystlinjen1').waitFor();

  // Onto its own child: nothing moves.
  await folder('Kystlinjen').dragTo(folder('Ports'));
  page = await open();
  expect(await rows().allTextContents()).toEqual(['Kystlinjen1', 'Ports1']);
  await folder('Kystlinjen').focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Ports' }).waitFor();
  await expect.poll(() => sessionRow(page).count()).toBe(1);
});

test('the keyboard goes on from where something came, went or opened', async () => {
  userData = await makeProfile();
  const page = await open();
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  for (const name of ['Ports', 'Hiring']) {
    await page.getByRole('button', { name: 'new folder' }).press('Enter');
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
    await expect.poll(focused).toBe(`${name}0`);
  }
  await page.getByRole('button', { name: 'Delete', exact: true }).last().press('Enter');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).press('Enter');
  await expect.poll(focused).toBe('Ports0');

  await page.keyboard.press('Enter');
  await page.getByRole('main').getByRole('button', { name: 'New recording' }).press('Enter');
  await expect.poll(focused).toBe('New recording in Ports');
});

test('a page that fails to load offers to try again', async () => {
  userData = await makeProfile();
  const page = await open();
  await page.route(/PeoplePage/, (route) => route.abort());
  await page.reload();
  await page.getByRole('button', { name: 'People' }).click();
  await page.getByRole('alert').waitFor();
  await page.unrouteAll();
  await page.getByRole('button', { name: 'Retry' }).click();
  await page.getByRole('heading', { name: 'People' }).waitFor();
});

test('the Session menu works on the session on the page', async () => {
  userData = await makeProfile({ titles: ['Gate readers', 'Stand-up'] });
  const page = await open();
  const choose = async (item: string) => {
    await page.getByRole('menuitem', { name: 'Session', exact: true }).click();
    await page.getByRole('menuitem', { name: item }).click();
  };
  const session = join(userData, 'sessions/20250602T070400-000000');
  await sessionRow(page, 'Gate readers').click();
  await page.getByRole('heading', { name: 'Gate readers' }).waitFor();

  const top = () =>
    page
      .getByRole('banner', { includeHidden: true })
      .evaluate((bar) => bar.getBoundingClientRect().top);
  const topBefore = await top();
  await choose('Note');
  await page.getByRole('textbox', { name: 'Meeting note' }).fill('Ask for the annex');
  expect(await top()).toBe(topBefore);
  await page.keyboard.press('Escape');
  await expect
    .poll(() => readFile(join(session, 'notes.md'), 'utf8').catch(() => ''))
    .toBe('Ask for the annex');

  await choose('Delete session');
  const question = page.getByRole('alertdialog', { name: 'Delete this session?' });
  await question.getByText('Gate readers').waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => question.count()).toBe(0);
  await choose('Move to other space');
  await sessionRow(page, 'Gate readers').waitFor({ state: 'detached' });
  expect(JSON.parse(await readFile(join(session, 'session.json'), 'utf8')).space).toBe('study');

  await page.getByRole('button', { name: 'People' }).click();
  await page.getByRole('menuitem', { name: 'Session', exact: true }).click();
  await page.getByRole('menuitem', { name: 'Note', disabled: true }).waitFor();
});

test('no view has a serious accessibility fault, in either theme', async () => {
  userData = await makeProfile({ titles: ['Gate readers', 'Stand-up'] });
  const page = await open();
  const root: View = { kind: 'folder', id: null, root: true };
  const views: View[] = [
    root,
    { kind: 'new-recording' },
    { kind: 'session', id: '20250602T070400-000000' },
    { kind: 'people' },
    { kind: 'organisations' },
    { kind: 'projects' },
    { kind: 'search', initialQuery: 'gate' },
    { kind: 'settings' },
    { kind: 'relation-types' },
    { kind: 'study-home' },
    { kind: 'study-progress' },
  ];
  const axe = await readFile(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
  const faults: string[] = [];
  for (const view of views) {
    const nav = JSON.stringify({ space: 'business', history: [root, view] });
    await page.evaluate(`localStorage.setItem('orbelo.nav', ${JSON.stringify(nav)})`);
    await page.reload();
    await page.locator('h1').waitFor();
    await page.evaluate(axe);
    for (const colorScheme of ['light', 'dark'] as const) {
      // Half-way from one theme to the other, colours are in neither.
      await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' });
      const { violations } = (await page.evaluate('axe.run()')) as AxeResults;
      for (const { id, impact, nodes } of violations) {
        if (impact !== 'serious' && impact !== 'critical') continue;
        faults.push(`${view.kind}, ${colorScheme}: ${id} in ${nodes[0]?.html}`);
      }
    }
  }
  expect(faults).toEqual([]);
});
