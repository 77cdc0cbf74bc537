import { access, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type RunningApp, startApp } from './app';
import { makeProfile } from './profile';
import { startModelHub } from './standIn/modelHub';
import { type ModelServer, startModelServer } from './standIn/modelServer';
import { installStandInModel, STAND_IN_RECOGNISER } from './standIn/recogniser';
import { type SpokenWord, say, writeSpeech } from './standIn/speech';

// The road of a new user: set up, record, stop, read, find.

const SAID = 'ingrid will send what we agreed';
/** The microphone opens a moment before the recording begins. */
const SPEECH = say(SAID, 1.5);

let userData: string;
let model: ModelServer;
let app: RunningApp | null = null;

beforeEach(async () => {
  model = await startModelServer();
});

afterEach(async () => {
  await app?.stop();
  app = null;
  await model.stop();
  await rm(userData, { recursive: true, force: true, maxRetries: 10 });
});

/** With a microphone that hears these words, then silence. */
async function open(words: SpokenWord[], env: Record<string, string> = {}): Promise<Page> {
  await app?.stop();
  const sound = join(userData, 'microphone.wav');
  await writeSpeech(sound, words, 6);
  app = await startApp({
    userData,
    env: { ORBELO_WHISPER_CLI: STAND_IN_RECOGNISER, ...env },
    browserArgs: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${sound}%noloop`,
    ],
  });
  return app.window;
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** Two presses begin a recording: what to record, and the start. */
async function record(page: Page, [start, stop]: [string, string], forSec: number): Promise<void> {
  await page
    .getByRole('banner')
    .getByRole('button', { name: /New recording|Nytt opptak/ })
    .click();
  await page.getByRole('button', { name: /^(Voice only|Bare tale)/ }).click();
  await press(page, start);
  // A busy computer shows not every second.
  await page.getByText(new RegExp(`^0:0[${forSec}-9]$`)).waitFor();
  await press(page, stop);
}

/** What the page of the recorded session shows of `SAID`. */
async function readsAll(page: Page): Promise<void> {
  await page.getByRole('heading', { name: 'ingrid will send what' }).waitFor();
  for (const part of ['#artifact-summary li', '.pen-task', '.pen-decision', '[data-sec]']) {
    await page.locator(part, { hasText: SAID }).waitFor();
  }
}

/** Searches for a word, and opens the session where it was said. */
async function findsWhatWasSaid(page: Page, word: string): Promise<void> {
  const box = page.getByRole('searchbox');
  await box.fill(word);
  await box.press('Enter');
  const find = page.locator('button.pen-mention', { has: page.locator('time') });
  await find.locator('mark', { hasText: word }).waitFor();
  const second = await find.locator('time').innerText();
  await find.click();
  await page
    .locator('li', { hasText: second })
    .locator('[aria-current]', { hasText: SAID })
    .waitFor();
}

test('from a fresh profile to a meeting that reads itself, is there after a restart and can be found', async () => {
  userData = await mkdtemp(join(tmpdir(), 'orbelo-road-'));
  const hub = await startModelHub();
  const env = { LANGUAGE: '', LC_ALL: 'nb_NO.UTF-8', ORBELO_MODEL_HUB: hub.url };
  let page = await open(SPEECH, env);
  await page.getByRole('heading', { name: 'Velkommen til Orbelo' }).waitFor();
  await page.getByRole('button', { name: /^Møter/ }).click();
  await press(page, 'Fortsett');
  await press(page, 'Last ned (625 MB)');
  await page.getByText(/^0,[1-9] \/ 1 MB/).waitFor();
  hub.breakOff();
  await page.getByText('Nedlastingen kom ikke helt frem').waitFor();
  await press(page, 'Last ned (625 MB)');
  await page.getByRole('heading', { name: 'Sett opp KI' }).waitFor();
  // Closed before its end, the setup leaves nothing behind.
  await expect(access(join(userData, 'settings.json'))).rejects.toThrow('ENOENT');
  await press(page, 'Hopp over for nå');

  await press(page, 'Innstillinger');
  await page.getByRole('link', { name: 'KI-leverandør' }).click();
  await page.getByLabel('Lokal (på maskinen)').check();
  await page.getByLabel('Serveradresse').fill(model.url);
  await page.getByRole('combobox', { name: 'Modell', exact: true }).click();
  await page.getByRole('option', { name: /^stand-in/ }).click();
  await press(page, 'Lagre');
  await page.getByText(/^lagret/).waitFor();
  await press(page, 'test');
  await page.getByText('ok · ollama / stand-in').waitFor();

  await record(page, ['Start opptak', 'Stopp'], 5);
  await readsAll(page);
  await hub.stop();

  page = await open([], env);
  await readsAll(page);
  await findsWhatWasSaid(page, 'agreed');
});

test('silence is said to be silence, and nothing is made of it', async () => {
  userData = await makeProfile({ settings: { llm: { provider: 'ollama', ollamaUrl: model.url } } });
  await installStandInModel(userData);
  const page = await open([]);
  await record(page, ['Start recording', 'Stop'], 1);
  await page.getByRole('dialog', { name: 'No speech found' }).waitFor();
  await press(page, 'Open session');
  await page.getByRole('region', { name: 'Transcript' }).getByText('No speech found').waitFor();
  expect(await page.locator('#artifact-summary, .pen-task').count()).toBe(0);
  expect(model.chats).toEqual([]);
});

test('without the model server there is an error, and a retry once the server is on', async () => {
  userData = await makeProfile({ settings: { llm: { provider: 'ollama', ollamaUrl: model.url } } });
  await installStandInModel(userData);
  await model.stop();
  const page = await open(SPEECH);
  await record(page, ['Start recording', 'Stop'], 5);
  await page.getByRole('dialog').getByText('Start it and try again').waitFor();
  model = await startModelServer({ port: Number(new URL(model.url).port) });
  await press(page, 'Try again');
  await readsAll(page);
});
