import { rm } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, sessionRow, startApp } from './app';
import { makeProfile, sessionFolder, writeMeeting } from './profile';
import { writeScreens, writeTone } from './recordedMedia';

// A recorded meeting is played on its page: sound, picture and text keep together.

const LENGTH_SEC = 60;

let app: RunningApp | undefined;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

test('what is clicked is heard and seen; keys, tracks and a star leave the place alone', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  const lines = Array.from({ length: LENGTH_SEC / 2 }, (_, index) => `Sentence ${index}.`);
  await writeMeeting(userData, { lines });
  const folder = sessionFolder(userData);
  await writeTone(folder, 'mic', 200, LENGTH_SEC);
  await writeTone(folder, 'system', 1600, LENGTH_SEC);
  await writeScreens(folder, 5);
  app = await startApp({ userData });
  const page = app.window;
  await sessionRow(page, 'Gate readers').click();
  const player = page.getByRole('region', { name: /^Space/ });
  await player.getByRole('button', { name: /^play/ }).waitFor({ state: 'attached' });

  // It was said at 4 s, and so long stood the fifth screen.
  await page.getByText('Sentence 2.').click();
  await expect.poll(() => soundOf(page)).toMatchObject({ isPlaying: true });
  expect((await soundOf(page)).sec).toBeGreaterThanOrEqual(4);
  await player.getByAltText('screen at 00:04').waitFor();

  await page.getByRole('button', { name: 'Add to favorites' }).click();
  await page.getByRole('button', { name: 'Remove from favorites' }).waitFor();
  expect((await soundOf(page)).isPlaying).toBe(true);

  await player.focus();
  await page.keyboard.press('Space');
  await expect.poll(() => soundOf(page)).toMatchObject({ isPlaying: false });
  const { sec } = await soundOf(page);
  await page.keyboard.press('Shift+ArrowRight');
  await expect.poll(async () => (await soundOf(page)).sec).toBeCloseTo(sec + 15, 0);

  const mixed = await pitchOf(page);
  await player.hover();
  await player.getByRole('button', { name: 'Playback options' }).click();
  await page.getByRole('menuitem', { name: /you \(mic\)/i }).click();
  await expect.poll(() => pitchOf(page)).toBeLessThan(mixed / 2);
  await expect.poll(async () => (await soundOf(page)).sec).toBeCloseTo(sec + 15, 0);
});

const soundOf = (page: Page) =>
  page.locator('audio').evaluate((audio: HTMLAudioElement) => ({
    isPlaying: !audio.paused,
    sec: audio.currentTime,
  }));

/** How often the sound crosses zero in its first second. */
const pitchOf = (page: Page) =>
  page.locator('audio').evaluate(async (audio: HTMLAudioElement) => {
    const file = await (await fetch(audio.src)).arrayBuffer();
    const samples = new Int16Array(file.slice(44, 44 + 32_000));
    return samples.reduce(
      (count, one, i) => count + Number(one < 0 !== (samples[i - 1] ?? 0) < 0),
      0,
    );
  });
