import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startApp } from './app';
import { writeLecture } from './lecture';
import { makeProfile, sessionId, writeMeeting } from './profile';
import { startModelServer } from './standIn/modelServer';

test('a concept in the graph of a folder leads to where it was said', async () => {
  const model = await startModelServer();
  const userData = await makeProfile({
    titles: ['Gate readers'],
    settings: { llm: { provider: 'ollama', ollamaUrl: model.url } },
  });
  await writeMeeting(userData);
  const poles = { fields: { name: 'Poles', summary: 'Steel ones.' }, sources: ['u2'] };
  await writeLecture(userData, { topics: [poles] }, { space: 'business' });
  const folder = { id: 'f0', name: 'Coast', kind: 'manual', space: 'business', parentId: null };
  await writeFile(
    join(userData, 'folders.json'),
    JSON.stringify({ schemaVersion: 3, folders: [{ ...folder, sessionIds: [sessionId()] }] }),
  );
  const app = await startApp({ userData });
  try {
    const page = app.window;
    await page.getByRole('button', { name: /^Coast/ }).click();
    await page.getByRole('tab', { name: 'Graph' }).click();
    const panel = page.getByRole('complementary', { name: 'Poles' });
    const nodes = page.getByRole('list', { name: 'Graph' });
    await nodes.getByRole('button', { name: 'Gate readers' }).press('ArrowDown');
    await page.keyboard.press('Enter');
    await panel.getByRole('button', { name: 'Close' }).press('Enter');
    await nodes.locator('button:focus', { hasText: 'Poles' }).waitFor();
    await expect
      .poll(() => clickNodes(page).then(() => panel.count()), { timeout: 60_000 })
      .toBe(1);
    await panel.getByText('Steel ones.').waitFor();
    await panel.getByRole('button', { name: 'Explore' }).click();
    await panel.getByRole('status').waitFor();
    await panel.getByRole('button', { name: '0:04' }).click();
    await page.getByRole('heading', { name: 'Gate readers' }).waitFor();
    await page.locator('[aria-current]', { hasText: 'I will order poles' }).waitFor();
  } finally {
    await app.stop();
    await model.stop();
    await rm(userData, { recursive: true, force: true });
  }
});

/** Nodes lie wherever the layout puts them; the pointer tells when it is on one. */
async function clickNodes(page: Page): Promise<void> {
  const canvas = page.locator('canvas').first();
  const { x, y, width, height } = (await canvas.boundingBox())!;
  const panel = page.getByRole('complementary', { name: 'Poles' });
  for (let down = 0.1; down < 1; down += 0.1) {
    for (let right = 0.1; right < 1; right += 0.05) {
      await page.mouse.move(x + right * width, y + down * height);
      // Looked up once in a while only.
      await canvas.evaluate(() => new Promise((resolve) => setTimeout(resolve, 40)));
      if (!(await canvas.evaluate((canvas) => canvas.classList.contains('clickable')))) continue;
      await page.mouse.down();
      await page.mouse.up();
      if (await panel.count()) return;
    }
  }
}
