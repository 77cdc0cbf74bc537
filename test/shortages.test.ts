import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { invoke } from '../renderer/data/bridge';
import { startApp } from './app';
import { makeProfile } from './profile';
import { startModelServer } from './standIn/modelServer';
import { STAND_IN_RECOGNISER } from './standIn/recogniser';
import { say, writeSpeech } from './standIn/speech';

declare const orbelo: { invoke: typeof invoke };

const SAID = 'ingrid will send what we agreed';

test('a recording loses nothing to a full folder, and is read once the missing model is there', async () => {
  const model = await startModelServer();
  const hub = createServer((_, response) => response.end(JSON.stringify({}).padEnd(5000)));
  await new Promise<void>((resolve) => hub.listen(0, '127.0.0.1', resolve));
  const userData = await makeProfile({
    settings: { llm: { provider: 'ollama', ollamaUrl: model.url } },
  });
  const sound = join(userData, 'microphone.wav');
  await writeSpeech(sound, say(SAID, 1.5), 6);
  const app = await startApp({
    userData,
    env: {
      ORBELO_WHISPER_CLI: STAND_IN_RECOGNISER,
      ORBELO_MODEL_HUB: `http://127.0.0.1:${(hub.address() as AddressInfo).port}`,
    },
    browserArgs: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${sound}%noloop`,
    ],
  });
  try {
    const page = app.window;
    await page.getByRole('button', { name: 'New recording' }).click();
    await page.getByRole('button', { name: /^Voice only/ }).click();
    await page.getByRole('button', { name: 'Start recording' }).click();
    await page
      .getByText(/^0?0:0[1-9]$/)
      .first()
      .waitFor();

    // Where the sound belongs there is no room for it, until its first chunk has been refused.
    const sessions = join(userData, 'sessions');
    const recorded = (await readdir(sessions)).find((id) => /^\d/.test(id))!;
    const mic = join(sessions, recorded, 'mic');
    await rm(mic, { recursive: true, force: true });
    await writeFile(mic, '');
    await page.getByRole('alert').waitFor();
    // Closing would lose it. Whoever listens here lets the program answer the browser's own question.
    page.on('dialog', () => {});
    const tryToClose = async () => {
      await page.keyboard.press('Control+W');
      await page.getByRole('button', { name: 'Close anyway' }).waitFor();
      await page.keyboard.press('Escape');
    };
    await tryToClose();
    await page.getByRole('button', { name: 'Stop', exact: true }).click();
    const unsaved = page.getByText("The end of the recording isn't saved yet");
    await unsaved.waitFor();
    await tryToClose();
    await page.evaluate(() => orbelo.invoke('permissions:relaunch', {}));
    await page.getByRole('button', { name: 'Close anyway' }).waitFor();
    await page.keyboard.press('Escape');
    await rm(mic);
    await mkdir(mic);
    await unsaved.waitFor({ state: 'detached' });

    const dialog = page.getByRole('dialog');
    await dialog.getByText("The transcription model isn't downloaded yet.").waitFor();
    await dialog.getByRole('button', { name: /^Download/ }).click();
    await dialog.getByText('Summary, tasks, and decisions are ready.').waitFor();
    expect(model.chats[0]!.user).toContain(SAID);
  } finally {
    await app.stop();
    await model.stop();
    hub.close();
    await rm(userData, { recursive: true, force: true, maxRetries: 10 });
  }
});
