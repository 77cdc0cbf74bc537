import { chmod, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import type { invoke } from '../renderer/data/bridge';
import {
  BADGE_IDS,
  defaultProfile,
  GAMIFICATION_FILENAME,
  totalXpForLevel,
} from '../shared/gamification';
import { type RunningApp, startApp } from './app';
import { type Item, writeDocument, writeLecture, writeRecording } from './lecture';
import { makeProfile, sessionFolder, sessionId, writeMeeting } from './profile';

// A course is studied card by card, from its page on.

declare const orbelo: { invoke: typeof invoke };

let app: RunningApp;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

test('cards are graded and noted by keyboard, and their course knows at once', async () => {
  await makeCourse([
    { fields: { front: 'Sill?', back: 'A ridge' } },
    { fields: { front: 'Ebb?', back: 'Falling water' } },
    { fields: { front: 'Neap?', back: 'A small tide' } },
  ]);
  let page = await openCourse();
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await page.getByRole('button', { name: 'Study now (0 due · 3 new)' }).press('Enter');
  await page.getByText('1 / 3').waitFor();
  // Nothing is graded before the answer was seen.
  await press('3', 'Space', '3');
  await page.getByText('2 / 3').waitFor();
  await press('Space', '1');
  await page.getByText('3 / 4').waitFor();

  await press('Space');
  await page.getByRole('button', { name: 'Add a note' }).press('Enter');
  await press('3', 'Tab');
  await expect.poll(() => noteOf(2)).toBe('3');
  await page.getByRole('textbox', { name: 'Note' }).fill('');
  await press('Escape');
  await expect.poll(() => noteOf(2)).toBe('');

  await page.getByRole('button', { name: 'Study now (0 due · 1 new)' }).press('Enter');
  await page.getByText('1 / 1').waitFor();
  await press('Space', '4');
  await page.getByText('1 card reviewed').waitFor();
  await press('Enter');
  await page.getByRole('button', { name: /^Study now/ }).waitFor({ state: 'detached' });

  const graded = await readFile(join(sessionFolder(userData), 'review-state.json'), 'utf8');
  expect(Object.keys(JSON.parse(graded).items)).toHaveLength(3);
  await app.stop();
  page = await openCourse();
  await page.getByText('Review the whole deck').waitFor();
  expect(await readFile(join(sessionFolder(userData), 'review-state.json'), 'utf8')).toBe(graded);

  const card = { front: 'Slack?', back: 'Still water', sessionId: sessionId() };
  await page.evaluate((card) => orbelo.invoke('study:createCard', card), card);
  await page.getByRole('button', { name: 'Study Home' }).click();
  await page
    .getByRole('button', { name: /^Oceanography/ })
    .first()
    .click();
  await page.getByRole('button', { name: 'Study now (0 due · 1 new)' }).waitFor();
});

test('a card opens the moment and the page that it was drawn from', async () => {
  await makeCourse([{ fields: { front: 'Sill?', back: 'A ridge' }, sources: ['u4'] }]);
  await writeRecording(userData, 12);
  await writeLecture(
    userData,
    { flashcards: [{ fields: { front: 'Ebb?' }, sources: ['u2'] }] },
    { number: 1 },
  );
  await writeDocument(userData, ['One', 'Two', 'Three', 'Four'], 1);
  const page = await openCourse();
  await page.getByRole('button', { name: /^Study now/ }).click();

  await page.getByRole('button', { name: 'Play from lecture (00:08)' }).click();
  const picture = page.getByRole('dialog').locator('img');
  await expect.poll(() => picture.getAttribute('src')).toMatch(/000008\.jpg$/);
  await page.getByRole('button', { name: 'Play', exact: true }).click();
  const sound = page.locator('audio');
  await expect.poll(() => sound.evaluate((audio: HTMLAudioElement) => audio.paused)).toBe(false);
  const sec = await sound.evaluate((audio: HTMLAudioElement) => audio.currentTime);
  expect(sec).toBeGreaterThanOrEqual(8);

  await page.getByRole('button', { name: 'Show answer' }).click();
  await page.getByRole('button', { name: /^Good/ }).click();
  await page.getByRole('button', { name: 'View source page (p. 3)' }).click();
  const third = await inkOf(page, 'p. 3 / 4');
  await page.getByRole('button', { name: 'Next page' }).click();
  const fourth = await inkOf(page, 'p. 4 / 4');
  expect(fourth).not.toBe(third);
  expect(await page.getByRole('button', { name: 'Next page' }).isDisabled()).toBe(true);
});

test('a card of a stranger is formatted, but nothing in it runs or is sent', async () => {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url ?? '');
    response.end();
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const foreign = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  await makeCourse([
    {
      fields: {
        front: `**Bold** \\(\\alpha \\to \\beta\\) <script>document.title = 'run'</script>
<img src="${foreign}/picture" onerror="document.title = 'run'">
<form action="${foreign}/form"><button>Send</button></form>

| Port | Tide |
| --- | --- |
| Molde | 2 m |

[More](${foreign}/link)`,
        back: 'Plain \\alpha',
      },
    },
  ]);
  const opened = join(userData, 'opened.txt');
  const browser = join(userData, 'browser.sh');
  await writeFile(browser, `#!/bin/sh\necho "$1" > '${opened}'\n`);
  await chmod(browser, 0o755);
  const page = await openCourse({ BROWSER: browser });
  await page.getByRole('button', { name: /^Study now/ }).click();
  const card = page.getByRole('dialog').locator('[data-flip-surface]');
  await card.getByRole('cell', { name: '2 m' }).waitFor();
  await card.getByText('Bold α → β').waitFor();
  expect(await card.locator('script, form, button, [onerror]').count()).toBe(0);

  await card.getByRole('link', { name: 'More' }).click();
  await expect.poll(() => readFile(opened, 'utf8').catch(() => '')).toBe(`${foreign}/link\n`);
  // It led away, and turned nothing.
  await page.getByRole('button', { name: 'Show answer' }).click();
  await card.getByText('Plain \\alpha').waitFor();
  expect(await page.title()).not.toBe('run');
  expect(asked).toEqual([]);
  server.close();
});

/** Two lectures in a course; the first has the cards. Whoever studies has seen every celebration. */
async function makeCourse(flashcards: Item[]): Promise<void> {
  userData = await makeProfile({
    titles: ['Fjords', 'Tides'],
    settings: { productMode: 'study' },
  });
  for (const number of [0, 1]) await writeMeeting(userData, { lines: LINES }, number);
  await writeLecture(userData, { flashcards });
  const at = '2025-06-02T08:00:00.000Z';
  const course = { id: 'f0', name: 'Oceanography', kind: 'manual', space: 'study', parentId: null };
  const sessionIds = [sessionId(0), sessionId(1)];
  const files = {
    'folders.json': {
      schemaVersion: 3,
      folders: [{ ...course, createdAt: at, updatedAt: at, sessionIds }],
    },
    [GAMIFICATION_FILENAME]: {
      ...defaultProfile(),
      totalXp: totalXpForLevel(50),
      badges: Object.fromEntries(BADGE_IDS.map((id) => [id, at])),
    },
  };
  for (const [name, content] of Object.entries(files)) {
    await writeFile(join(userData, name), JSON.stringify(content));
  }
}

const LINES = ['One.', 'Two.', 'Three.', 'Four.', 'Five.'];

async function openCourse(env: Record<string, string> = {}): Promise<Page> {
  app = await startApp({ userData, env });
  const course = app.window.getByRole('button', { name: /^Oceanography/ }).first();
  await course.click();
  return app.window;
}

async function noteOf(card: number): Promise<string> {
  const file = await readFile(join(sessionFolder(userData), 'flashcards.json'), 'utf8');
  return JSON.parse(file).items[card].fields.note ?? '';
}

/** How dark the page is once it is drawn, as sharp as the screen. */
async function inkOf(page: Page, label: string): Promise<number> {
  const canvas = page.getByRole('img', { name: label });
  const read = () =>
    canvas.evaluate((canvas: HTMLCanvasElement) => {
      if (canvas.width < canvas.clientWidth * devicePixelRatio) return 0;
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
      return data.reduce((sum, value) => sum + 255 - value, 0);
    });
  await expect.poll(read).toBeGreaterThan(0);
  return read();
}
