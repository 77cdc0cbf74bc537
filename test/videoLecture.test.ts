import { execFile } from 'node:child_process';
import { readdir, readFile, rm } from 'node:fs/promises';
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
  "a recorded lecture holds the player's picture alone, also in a zoomed window",
  async () => {
    const display = await startVirtualDisplay();
    try {
      app = await startApp({ userData, env: { ORBELO_HEADLESS: '', DISPLAY: display.name } });
      const page = app.window;
      const dialog = await openImport(page);
      await page.keyboard.press('Control++');
      await page.waitForFunction(() => innerWidth < outerWidth);
      await dialog.getByRole('button', { name: /^Video/ }).click();
      await dialog.getByLabel('Paste a YouTube link').fill(LINK);
      await dialog.getByRole('button', { name: 'Open & record video' }).click();
      const stop = page.getByRole('button', { name: 'Close video & stop the recording' });
      await stop.waitFor();
      await page.getByRole('button', { name: /^Recording 00:0[3-9]/i }).waitFor();
      await stop.click();
      await page.getByRole('heading', { name: 'Recording', exact: true }).waitFor();

      const [id] = await readdir(join(userData, 'sessions'));
      const folder = join(userData, 'sessions', id!, 'video');
      // The page moves on before the last pictures are written.
      await expect
        .poll(async () => JSON.parse(await readFile(join(folder, 'manifest.json'), 'utf8')))
        .toMatchObject({ segments: [{ durationSec: expect.any(Number) }] });
      const video = join(folder, 'seg-000.webm');
      const pictures = join(userData, 'picture-%02d.png');
      await promisify(execFile)('ffmpeg', ['-v', 'error', '-i', video, '-vf', 'fps=2', pictures]);
      const taken = (await readdir(userData)).filter((name) => name.startsWith('picture-'));
      expect(taken.length).toBeGreaterThan(1);
      for (const name of taken) {
        const { channels } = await sharp(join(userData, name)).stats();
        const [red, green, blue] = channels;
        expect(Math.max(red!.max, green!.max)).toBeLessThan(40);
        expect(blue!.min).toBeGreaterThan(150);
      }
    } finally {
      await app?.stop();
      app = undefined;
      await display.stop();
    }
  },
);
