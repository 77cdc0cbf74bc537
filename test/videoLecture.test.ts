import { execFile } from 'node:child_process';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type RunningApp, startApp } from './app';
import { makeProfile } from './profile';
import { type ModelServer, startModelServer } from './standIn/modelServer';
import { startVideoSite, type VideoSite } from './standIn/videoSite';
import { hasVirtualDisplay, startVirtualDisplay } from './virtualDisplay';

// A lecture on the video site becomes cards or a recording, and plays on over every page.

const LINK = 'https://www.youtube.com/watch?v=a-B_c1D2e3F';

let app: RunningApp | undefined;
let model: ModelServer;
let site: VideoSite;
let userData: string;

beforeEach(async () => {
  model = await startModelServer();
  site = await startVideoSite();
  userData = await makeProfile({
    settings: { llm: { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'gemma' } },
  });
});
afterEach(async () => {
  await app?.stop();
  await model.stop();
  site.stop();
  await rm(userData, { recursive: true, force: true });
});

/** Opens the import dialog, with a blue page in place of every lecture. */
async function openImport(page: Page) {
  await page
    .context()
    .route('https://www.youtube-nocookie.com/**', (route) =>
      route.fulfill({ contentType: 'text/html', body: '<body style="background:#00f">' }),
    );
  await page.getByRole('button', { name: 'New recording' }).click();
  await page.getByRole('button', { name: /^YouTube/ }).press('Enter');
  return page.getByRole('dialog', { name: 'Import a YouTube lecture' });
}

test('captions become a deck, and the lecture plays on in a player that stays on the page', async () => {
  app = await startApp({ userData });
  const page = app.window;
  const dialog = await openImport(page);
  await dialog.locator('input:focus').fill(LINK);
  const { tracks } = site;
  site.tracks = [];
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Record video instead' }).press('Enter');
  await dialog.getByRole('button', { name: 'Open & record video' }).waitFor();

  site.tracks = tracks;
  await dialog.getByRole('button', { name: /^Quick/ }).press('Enter');
  await dialog.getByRole('button', { name: 'Import & create deck' }).press('Enter');
  await dialog.getByText('Deck ready · 2 cards').waitFor();

  const player = page.getByRole('region', { name: 'Boats' });
  await player.locator('iframe').waitFor();
  const { width, height } = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  const place = async () => (await player.boundingBox())!;
  const before = await place();
  await page.mouse.move(before.x + before.width / 2, before.y + 10);
  await page.mouse.down();
  await page.mouse.move(-500, height + 500, { steps: 3 });
  await page.mouse.up();
  const dragged = await place();
  expect([dragged.x, Math.round(dragged.y + dragged.height)]).toEqual([16, height - 16]);
  await player.getByRole('button', { name: 'Larger' }).press('Enter');
  await player.getByRole('button', { name: 'Move the video' }).press('ArrowRight');
  const large = await place();
  expect(large.width).toBe(672);
  expect(large.x + large.width).toBeLessThanOrEqual(width - 16);
  expect(Math.round(large.y + large.height)).toBeLessThanOrEqual(height - 16);
  await player.getByRole('button', { name: 'Close' }).press('Enter');
  await page.locator('main h1:focus').waitFor();
});

test.skipIf(!hasVirtualDisplay)(
  "a recorded lecture holds the player's picture alone, whatever becomes of the window",
  async () => {
    const display = await startVirtualDisplay();
    try {
      app = await startApp({ userData, env: { ORBELO_HEADLESS: '', DISPLAY: display.name } });
      const page = app.window;
      const record = async () => {
        const dialog = await openImport(page);
        await dialog.getByRole('button', { name: /^Video/ }).click();
        await dialog.getByLabel('Paste a YouTube link').fill(LINK);
        await dialog.getByRole('button', { name: 'Open & record video' }).click();
        await recordedSec(page, 3);
      };
      await page.keyboard.press('Control++');
      await page.waitForFunction(() => innerWidth < outerWidth);
      await record();
      await page.getByRole('menuitem', { name: 'Help' }).click();
      await page.getByRole('menuitem', { name: /^About/ }).click();
      await recordedSec(page, 5);
      await page.keyboard.press('Escape');
      await page.getByRole('button', { name: 'Close video & stop the recording' }).click();
      await page.getByRole('heading', { name: 'Recording', exact: true }).waitFor();

      await record();
      await page.reload();
      await page.getByRole('button', { name: 'New recording' }).waitFor();

      await expect.poll(recordedVideos).toHaveLength(2);
      for (const video of await recordedVideos()) await expectBlue(video);
    } finally {
      await app?.stop();
      app = undefined;
      await display.stop();
    }
  },
);

async function recordedSec(page: Page, sec: number): Promise<void> {
  await page.getByRole('button', { name: new RegExp(`^Recording 00:0[${sec}-9]`, 'i') }).waitFor();
}

/** Those that are written to their end. */
async function recordedVideos(): Promise<string[]> {
  const sessions = join(userData, 'sessions');
  const folders = (await readdir(sessions)).map((id) => join(sessions, id, 'video'));
  const ended = folders.map(async (folder) => {
    const manifest = await readFile(join(folder, 'manifest.json'), 'utf8').catch(() => '{}');
    return JSON.parse(manifest).segments?.[0]?.durationSec ? [join(folder, 'seg-000.webm')] : [];
  });
  return (await Promise.all(ended)).flat();
}

/** At first the player may still be black. */
async function expectBlue(video: string): Promise<void> {
  const folder = await mkdtemp(join(userData, 'pictures-'));
  const pictures = join(folder, '%02d.png');
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-i', video, '-vf', 'fps=5', pictures]);
  const names = (await readdir(folder)).sort();
  const taken = await Promise.all(names.map((name) => sharp(join(folder, name)).stats()));
  for (const { channels } of taken) {
    expect(Math.max(channels[0]!.max, channels[1]!.max)).toBeLessThan(40);
  }
  const blue = taken.map(({ channels }) => channels[2]!.min);
  const shown = blue.slice(blue.findIndex((least) => least > 150));
  expect(shown.length).toBeGreaterThan(1);
  expect(Math.min(...shown)).toBeGreaterThan(150);
}
