import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import type { EventPayload } from '../shared/events';
import type { UpdateState } from '../shared/records';
import { type RunningApp, startApp, tellWindow } from './app';
import { makeProfile } from './profile';

// What floats in the corner of the main window.

let app: RunningApp;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

async function open(): Promise<Page> {
  userData = await makeProfile({ titles: ['Gate readers', 'Stand-up', 'Harbour'] });
  app = await startApp({ userData });
  await lastCard(app.window).waitFor();
  await app.window.setViewportSize({ width: 900, height: 640 });
  return app.window;
}

const lastCard = (page: Page) => page.getByRole('main').getByText('Harbour');

test('an update is offered until it is put away, and again when there is something new', async () => {
  const page = await open();
  const tell = (state: UpdateState) => tellWindow(page, 'update:state', state);
  const offer = (version: string) => tell({ kind: 'available', version });
  const title = (name: string) => page.getByRole('heading', { name });
  await offer('1.4.0');
  await title('Orbelo 1.4.0 is available').waitFor();

  // The page can be scrolled clear of it.
  await page.getByRole('main').evaluate((main) => main.scrollTo(0, main.scrollHeight));
  const card = (await title('Orbelo 1.4.0').boundingBox())!;
  const { y, height } = (await lastCard(page).boundingBox())!;
  expect(y + height).toBeLessThan(card.y);

  await page.getByRole('button', { name: 'Later' }).press('Enter');
  await expect.poll(() => page.evaluate('document.activeElement.tagName')).toBe('H1');
  await offer('1.4.0');
  await tell({ kind: 'downloading', version: '1.4.0', percent: 12.3 });
  const downloading = title('Downloading Orbelo 1.4.0… 12%');
  await downloading.waitFor();
  await tell({ kind: 'downloading', version: '1.4.0', percent: 60 });
  await page.getByText('Downloading Orbelo 1.4.0… 60%').waitFor();
  expect(await downloading.count()).toBe(1); // a screen reader hears no new figures
  await tell({ kind: 'ready', version: '1.4.0' });
  await page.getByRole('button', { name: 'Restart and install' }).waitFor();

  await tell({ kind: 'error', message: 'one' });
  await page.getByRole('button', { name: 'Later' }).click();
  await tell({ kind: 'error', message: 'two' });
  await offer('1.4.0');
  await offer('1.5.0');
  await title('Orbelo 1.5.0 is available').waitFor();
});

test('the GPU speed-up can be fetched, stopped and refused', async () => {
  const page = await open();
  const tell = (report: EventPayload<'ollamaCuda:downloadProgress'>) =>
    tellWindow(page, 'ollamaCuda:downloadProgress', report);
  const half = { phase: 'downloading', bytesDone: 730_000_000, bytesTotal: 1_460_000_000 } as const;
  await tell(half);
  await page.getByRole('heading', { name: 'Downloading speed boost… 0.7 / 1.5 GB' }).waitFor();
  await tell({ ...half, finished: { ok: false, error: 'cancelled' } });

  // Here the main process refuses, and so reports nothing.
  await page.getByRole('button', { name: 'Download speed boost (1.5 GB)' }).click();
  await page.getByText('CUDA pack not downloadable (state: unsupported)').waitFor();

  const error = 'x'.repeat(300);
  await tell({ ...half, finished: { ok: false, error } });
  await page.getByText(`${'x'.repeat(160)}…`, { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Not now' }).click();
  await expect
    .poll(async () => JSON.parse(await readFile(join(userData, 'settings.json'), 'utf8')))
    .toMatchObject({ cudaPromptDismissed: true });
  expect(await page.getByRole('button', { name: 'Not now' }).count()).toBe(0);
});
