import { mkdir, readFile, rm, rmdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import type { Session } from '../shared/session';
import { type RunningApp, sessionRow, startApp } from './app';
import { makeProfile, sessionFolder, writeMeeting, writeReading } from './profile';
import { writeScreens, writeTone } from './recordedMedia';

// A recording over the whole window: who is seen on it, and what is written beside it.

const LENGTH_SEC = 20;

let app: RunningApp | undefined;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

const file = (name: string) => join(sessionFolder(userData), name);
const read = async (path: string) => JSON.parse(await readFile(path, 'utf8'));

/** Opens the page of a recorded meeting at its player with the transcript. */
async function openPlayer(changed: Partial<Session> = {}): Promise<Page> {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeMeeting(userData);
  const folder = sessionFolder(userData);
  await Promise.all([writeTone(folder, 'mic', 200, LENGTH_SEC), writeScreens(folder, 3)]);
  const session = await read(file('session.json'));
  await writeFile(file('session.json'), JSON.stringify({ ...session, ...changed }));
  return openPage(changed.space === 'study' ? 'Study' : undefined);
}

async function openPage(space?: 'Study'): Promise<Page> {
  app = await startApp({ userData });
  const page = app.window;
  if (space) await page.getByRole('button', { name: space, exact: true }).click();
  await sessionRow(page, 'Gate readers').click();
  await page.getByRole('button', { name: 'Edit', exact: true }).click();
  return page;
}

async function openCinema(page: Page): Promise<Locator> {
  const player = page.getByRole('region', { name: /^Space/ });
  await player.hover();
  await player.getByRole('button', { name: /^Full view/ }).click();
  const cinema = page.getByRole('dialog', { name: 'Gate readers' });
  await cinema.getByAltText(/^screen at/).waitFor();
  return cinema;
}

test('a face becomes one person of the meeting, with the cut-out as photo, also when half of it failed', async () => {
  const page = await openPlayer();
  const cinema = await openCinema(page);
  await cinema.getByRole('button', { name: 'play', exact: true }).click();
  await cinema.getByRole('button', { name: 'pause', exact: true }).waitFor();

  const face = await pointOn(cinema.getByAltText(/^screen at/), 1000, 200);
  await page.keyboard.down('Shift');
  await page.mouse.click(face.x, face.y);
  await page.keyboard.up('Shift');
  await cinema.getByRole('button', { name: 'play', exact: true }).waitFor();
  const search = cinema.getByPlaceholder('search People directory');
  await search.fill('Åse Brekke');

  await rm(file('mentions.json'), { force: true });
  await mkdir(file('mentions.json'));
  const create = cinema.getByRole('button', { name: 'Create “Åse Brekke”' });
  await create.click();
  await cinema.getByRole('alert').waitFor();
  await rmdir(file('mentions.json'));
  await create.click();
  await search.waitFor({ state: 'detached' });

  await page.keyboard.press('Escape');
  await cinema.waitFor({ state: 'detached' });
  const head = page.getByRole('main').locator('header').first();
  await head.getByRole('button', { name: 'Åse Brekke' }).first().waitFor();
  const { people } = await read(join(userData, 'people.json'));
  expect(people).toHaveLength(1);
  const photo = sharp(join(userData, 'people', people[0].photoFile));
  const { dominant } = await photo.stats();
  expect(dominant.r).toBeGreaterThan(200);
});

test('Escape ends what lies on top, zooming leaves the window alone, and notes are kept', async () => {
  const page = await openPlayer();
  let cinema = await openCinema(page);
  const picture = cinema.getByAltText(/^screen at/);
  const scale = () =>
    picture.evaluate((image) => new DOMMatrix(getComputedStyle(image).transform).a);
  const ratio = await page.evaluate(() => devicePixelRatio);
  await page.keyboard.press('+');
  await expect.poll(scale).toBeCloseTo(1.25);
  await picture.hover();
  await page.keyboard.down('Control');
  await page.mouse.wheel(0, -100);
  await page.keyboard.up('Control');
  await expect.poll(scale).toBeCloseTo(1.5);
  expect(await page.evaluate(() => devicePixelRatio)).toBe(ratio);

  const notes = cinema.getByRole('textbox', { name: 'Notes' });
  await notes.click();
  await mkdir(file('notes.md'));
  await page.keyboard.type('Order 10 poles');
  expect(await scale()).toBeCloseTo(1.5);
  await page.keyboard.press('Escape');
  await cinema.waitFor({ state: 'detached' });
  await page.getByRole('main').locator('header').getByRole('alert').waitFor();
  await rmdir(file('notes.md'));
  cinema = await openCinema(page);
  await page.keyboard.press('Escape');
  await expect.poll(() => readFile(file('notes.md'), 'utf8')).toBe('Order 10 poles');

  cinema = await openCinema(page);
  await cinema.getByRole('button', { name: 'Transcript' }).click();
  await cinema.getByText('Good morning.').last().dblclick();
  const correction = page.getByRole('dialog').last();
  await expect.poll(() => page.getByRole('dialog').count()).toBe(1);
  await correction.getByRole('textbox').first().waitFor();
  await page.keyboard.press('Escape');
  await cinema.waitFor();
  const face = await pointOn(cinema.getByAltText(/^screen at/), 1000, 200);
  await page.mouse.click(face.x, face.y, { button: 'right' });
  await page.getByRole('menuitem', { name: 'Tag person here' }).click();
  const search = cinema.getByPlaceholder('search People directory');
  await search.waitFor();
  await page.keyboard.press('Escape');
  await search.waitFor({ state: 'detached' });
  expect(await cinema.isVisible()).toBe(true);
});

test("another reading's tasks can't be ticked, and a pause takes no room on the line", async () => {
  const startedAt = '2025-06-02T07:04:00.000Z';
  const page = await openPlayer({
    startedAt,
    // 20 s were recorded, with pauses of 30 and 10 s after 5 and 15 of them.
    endedAt: new Date(Date.parse(startedAt) + 60_000).toISOString(),
    pauses: [
      { pausedAtSec: 5, resumedAtSec: 35 },
      { pausedAtSec: 45, resumedAtSec: 55 },
    ],
  });
  const marks = (await openCinema(page)).getByTitle(/^paused for/);
  const places = await marks.evaluateAll((all) =>
    all.map((mark) => [(mark as HTMLElement).style.left, mark.getBoundingClientRect().width]),
  );
  expect(places).toEqual([
    ['25%', 3],
    ['75%', 3],
  ]);

  await app?.stop();
  await writeReading(userData, 'board', { tasks: ['Tell the board'] });
  const again = await openPage();
  await again.getByRole('button', { name: 'Board' }).click();
  const cinema = await openCinema(again);
  expect(await cinema.getByRole('checkbox', { name: 'Tell the board' }).isDisabled()).toBe(true);
});

test("a note stands at its second, and stays in the field while it can't be stored", async () => {
  const page = await openPlayer({ space: 'study' });
  const notes = page.getByRole('region', { name: 'Notes' });
  await notes.getByText('No notes yet').click();
  const field = notes.getByRole('textbox');
  await field.fill('Exam question');
  await mkdir(file('notes-timeline.json'));
  await page.keyboard.press('Control+Enter');
  await notes.getByRole('alert').waitFor();
  expect(await field.inputValue()).toBe('Exam question');

  await rmdir(file('notes-timeline.json'));
  await page.getByText('I will order poles.').click();
  await expect.poll(() => secOf(page)).toBeGreaterThanOrEqual(4);
  await notes.getByRole('button', { name: 'Save note' }).click();
  await field.waitFor({ state: 'detached' });
  const { notes: stored } = await read(file('notes-timeline.json'));
  expect(stored[0].seekSec).toBeGreaterThanOrEqual(4);
  await page.getByText('Good morning.').click();
  await expect.poll(() => secOf(page)).toBeLessThan(4);
  await notes.getByRole('button', { name: /^0:/ }).click();
  await expect.poll(() => secOf(page)).toBeGreaterThanOrEqual(4);
});

const secOf = (page: Page) =>
  page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.currentTime);

/** Where a point of a picture of 1280 × 720 lies in the window. */
async function pointOn(picture: Locator, x: number, y: number) {
  const box = await picture.boundingBox();
  if (!box) throw new Error('no picture is shown');
  const scale = Math.min(box.width / 1280, box.height / 720);
  return {
    x: box.x + box.width / 2 + (x - 640) * scale,
    y: box.y + box.height / 2 + (y - 360) * scale,
  };
}
