import { mkdir, readdir, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type RunningApp, startApp } from './app';
import { makeProfile } from './profile';
import { type ModelHub, startModelHub } from './standIn/modelHub';
import { type ModelServer, startModelServer } from './standIn/modelServer';

let userData: string;
let hub: ModelHub;
let model: ModelServer;
let app: RunningApp;
let page: Page;

beforeEach(async () => {
  [hub, model] = await Promise.all([startModelHub(), startModelServer()]);
  userData = await makeProfile({
    settings: { llm: { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'stand-in' } },
  });
  app = await startApp({ userData, env: { ORBELO_MODEL_HUB: hub.url } });
  page = app.window;
  await press('Settings');
});

afterEach(async () => {
  await app.stop();
  await Promise.all([hub.stop(), model.stop()]);
  await rm(userData, { recursive: true, force: true, maxRetries: 10 });
});

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const file = () => join(userData, 'settings.json');
const stored = async () => JSON.parse(await readFile(file(), 'utf8'));

test('changes in a row are all stored, and one that fails is taken back', async () => {
  await page.getByRole('radio', { name: /^Gmail/ }).check();
  await page.getByLabel('Include open questions').check();
  await press('Study only');
  await page
    .getByRole('region', { name: 'Product mode' })
    .getByText(/^saved/)
    .waitFor();
  expect(await stored()).toMatchObject({
    emailProvider: 'gmail',
    quizOpenQuestions: true,
    productMode: 'study',
  });

  // Nothing can take the place of a folder that isn't empty.
  await rename(file(), `${file()}.aside`);
  await mkdir(join(file(), 'in the way'), { recursive: true });
  const tasks = page.getByRole('radiogroup', { name: 'Tasks' });
  await tasks.getByLabel('Internal').click();
  await page.getByRole('region', { name: 'Document audience' }).getByRole('alert').waitFor();
  expect(await tasks.getByLabel('Optional').isChecked()).toBe(true);

  const dark = page.getByRole('radio', { name: /^dark/ });
  await dark.click();
  await page.getByRole('region', { name: 'Appearance' }).getByRole('alert').waitFor();
  expect(await dark.isChecked()).toBe(false);
});

test('an emptied field of the AI provider is cleared', async () => {
  await page.getByLabel('Server URL').fill('');
  await press('Save');
  await page
    .getByRole('region', { name: 'AI provider' })
    .getByText(/^saved/)
    .waitFor();
  expect((await stored()).llm).toEqual({ provider: 'ollama', ollamaModel: 'stand-in' });
});

test('a speech model is in use once its download is whole', async () => {
  const row = page.getByRole('listitem').filter({ hasText: 'Basic (English only)' });
  const download = row.getByRole('button', { name: /^Download & use/ });
  await download.click();
  await row.getByText(/^0\.[1-9] \/ 1 MB/).waitFor();
  hub.breakOff();
  await page.getByText("The download didn't arrive whole").waitFor();
  expect(await readdir(join(userData, 'whisper-models'))).toEqual([]);

  await download.click();
  await row.getByText('current').waitFor();
  await page
    .getByRole('region', { name: 'Transcription model' })
    .getByText(/^saved/)
    .waitFor();
  expect(await stored()).toMatchObject({ whisperModel: 'small-q5_1' });
});
