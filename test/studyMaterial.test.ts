import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { chooseFile, type RunningApp, sessionRow, startApp } from './app';
import { pdfOf, writeLecture, writeRecording } from './lecture';
import { makeProfile, writeMeeting } from './profile';
import { type ModelServer, startModelServer } from './standIn/modelServer';

// Study material becomes a course, and a lecture is learnt on its tabs.

let app: RunningApp | undefined;
let model: ModelServer;
let userData: string;

beforeEach(async () => {
  model = await startModelServer();
  userData = await makeProfile({
    titles: ['Tides'],
    settings: {
      productMode: 'study',
      llm: { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'gemma' },
    },
  });
});
afterEach(async () => {
  await app?.stop();
  await model.stop();
  await rm(userData, { recursive: true, force: true });
});

const rowsOf = (page: Page) => page.getByRole('button', { name: /^Boats/ });

test('notes and a document go to one course, also when the first try brings no cards', async () => {
  const document = join(userData, 'Harbour.pdf');
  await writeFile(document, pdfOf(['Page one', 'Page two', 'Page three']));
  app = await startApp({ userData });
  const page = app.window;
  await page.getByRole('button', { name: 'Study Home' }).click();
  const add = page.getByRole('main').getByRole('button', { name: 'Add study material' });
  await add.click();
  const dialog = page.getByRole('dialog', { name: 'Add study material' });
  await dialog.getByLabel('e.g. Biology 101').fill('Boats');
  await dialog.getByLabel(/^Paste your notes/).fill('Boats float.\n\nStones sink.');
  await model.stop();
  await dialog.getByRole('button', { name: 'Create deck' }).click();
  await dialog.getByRole('alert').waitFor();
  model = await startModelServer({ port: Number(new URL(model.url).port) });
  await dialog.getByRole('button', { name: 'Create deck' }).click();
  await dialog.getByText('Deck ready · 2 cards').waitFor();
  await page.getByRole('heading', { name: 'Boats' }).waitFor();
  await expect.poll(() => rowsOf(page).count()).toBe(1);

  await page.getByRole('button', { name: 'Study Home' }).click();
  await add.click();
  await dialog.getByRole('combobox', { name: 'Course' }).press('Enter');
  await page.getByRole('option', { name: 'Boats' }).press('Enter');
  await dialog.getByRole('button', { name: 'Import file' }).click();
  await chooseFile(page, document, () =>
    dialog.getByRole('button', { name: 'Choose a PDF or text file' }).click(),
  );
  await dialog.getByLabel('Pages from').fill('2');
  await dialog.getByRole('button', { name: 'Create deck' }).click();
  await dialog.getByText('Deck ready · 2 cards').waitFor();
  await page.getByRole('main').getByText('Harbour').first().waitFor();
  await expect.poll(() => rowsOf(page).count()).toBe(1);
});

test('a lecture is learnt by keys alone; a card written at a moment belongs to it', async () => {
  await writeMeeting(userData, { 'summary.md': '## Tides\n\nThe current turns **late**.\n' });
  const concept = (term: string) => ({ fields: { term, definition: `What ${term} is` } });
  const link = { from: 'Slack water', relation: 'part_of', to: 'Tidal current' };
  await writeLecture(userData, {
    key_concepts: [concept('Slack water'), concept('Tidal current')],
    concept_relations: [{ fields: link }],
  });
  await writeRecording(userData, 6);
  app = await startApp({ userData });
  const page = app.window;
  const main = page.getByRole('main');
  await sessionRow(page, 'Tides').click();
  await main.getByRole('heading', { name: 'Main idea' }).waitFor();
  await main.getByText('The current turns late.', { exact: true }).first().waitFor();

  await main.getByRole('tab', { name: 'Summary' }).focus();
  await page.keyboard.press('ArrowRight');
  await main.getByRole('button', { name: 'Part of Tidal current' }).press('Enter');
  await main.locator('h3:focus', { hasText: 'Tidal current' }).waitFor();

  await main.getByRole('tab', { name: 'Quiz' }).press('Enter');
  await main.getByRole('button', { name: 'Create flashcard…' }).press('Enter');
  const dialog = page.getByRole('dialog', { name: 'New card' });
  await dialog.locator('textarea:focus').fill('When does it turn?');
  await dialog.getByRole('button', { name: 'Create card' }).press('Enter');
  await main.getByRole('tab', { name: /^flashcards/i }).press('Enter');
  await main
    .getByRole('button', { name: /When does it turn/ })
    .first()
    .waitFor();
});
