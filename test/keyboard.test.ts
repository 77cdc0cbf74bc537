import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { startApp } from './app';
import { installStandInModel, STAND_IN_RECOGNISER } from './standIn/recogniser';
import { say, writeSpeech } from './standIn/speech';

/** What has the focus, in the words that stand on it. */
const focused = (page: Page) =>
  page.evaluate(() => {
    const element = document.activeElement;
    if (!(element instanceof HTMLElement) || element === document.body) return 'nothing';
    return element.getAttribute('aria-label') ?? element.textContent;
  });

/** Goes there with Tab alone, and presses it. */
async function press(page: Page, name: RegExp, key = 'Tab'): Promise<void> {
  for (let steps = 0; !name.test(await focused(page)); steps++) {
    if (steps > 120) throw new Error(`Tab doesn't lead to ${name}`);
    await page.keyboard.press(key);
  }
  await page.keyboard.press('Enter');
}

test('keys alone lead from the first start to a transcript, without once losing the place', async () => {
  const userData = await mkdtemp(join(tmpdir(), 'orbelo-keyboard-'));
  await installStandInModel(userData);
  const sound = join(userData, 'microphone.wav');
  await writeSpeech(sound, say('ingrid will send it', 1.5), 6);
  const app = await startApp({
    userData,
    env: { LANGUAGE: '', LC_ALL: 'en_US.UTF-8', ORBELO_WHISPER_CLI: STAND_IN_RECOGNISER },
    browserArgs: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${sound}%noloop`,
    ],
  });
  const page = app.window;
  const isAt = (name: string | RegExp) => expect.poll(() => focused(page)).toMatch(name);
  try {
    await isAt('What brings you to Orbelo?');
    await press(page, /^Meetings/);
    await isAt('Which languages');
    await press(page, /^Continue/);
    await isAt('Transcription model');
    await press(page, /^Continue/);
    await isAt('Set up your AI');
    await press(page, /^Try again/);
    await isAt('Set up your AI');
    await press(page, /^Skip for now/);
    await isAt('Business');

    await press(page, /^New recording/, 'Shift+Tab');
    await press(page, /^Voice only/);
    await isAt('Start recording');
    await press(page, /^Start recording/);
    await isAt(/session$/);
    await page.getByText(/^0:0[5-9]$/).waitFor();
    await press(page, /^Stop/);
    await page.getByRole('dialog').waitFor();
    await isAt('Keep working');
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true, maxRetries: 10 });
  }
});
