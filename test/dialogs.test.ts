import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildConstants } from '../scripts/buildConstants';
import { chooseFile, type RunningApp, startApp } from './app';

const BUILT = fileURLToPath(new URL('../dist/dialogs-test', import.meta.url));

let folder: string;
let app: RunningApp;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-dialogs-'));
  await mkdir(join(folder, 'Reports'));
  await writeFile(join(folder, 'old.docx'), 'kept');
  await build({
    configFile: false,
    logLevel: 'error',
    define: buildConstants(),
    build: {
      ssr: fileURLToPath(new URL('dialogsProgram.ts', import.meta.url)),
      outDir: BUILT,
      target: 'node20',
    },
  });
  app = await startApp({ script: join(BUILT, 'dialogsProgram.js'), args: [folder] });
});
afterAll(async () => {
  app?.main.kill();
  await app?.browser.close();
  await rm(folder, { recursive: true, force: true });
  await rm(BUILT, { recursive: true, force: true });
});

test('a file is replaced only when the user says so; folders and files are chosen', async () => {
  const { window } = app;
  const button = (name: string) => window.getByRole('button', { name, exact: true });
  const save = window.getByRole('dialog', { name: 'Save it' });

  await save.getByRole('textbox', { name: 'Name' }).press('Enter');
  await window.getByRole('dialog', { name: 'Replace “old.docx”?' }).waitFor();
  await window.keyboard.press('Escape');
  await save.getByRole('option', { name: 'old.docx' }).waitFor();
  await save.getByRole('textbox', { name: 'Name' }).fill('new one');
  await button('Save').click();

  await window.getByRole('dialog', { name: 'Save as' }).waitFor();
  await window.keyboard.press('Escape');

  const list = window.getByRole('dialog', { name: 'Pick one' }).getByRole('listbox');
  await list.getByRole('option', { name: 'Reports' }).waitFor();
  await list.press('r');
  await chooseFile(window, join(folder, 'old.docx'), () => button('Choose').click());

  const answers = () => /^answers (.*)$/m.exec(app.log())?.[1];
  await expect.poll(answers).toBeDefined();
  expect(JSON.parse(answers()!)).toEqual([
    join(folder, 'new one.docx'),
    null,
    join(folder, 'Reports'),
    join(folder, 'old.docx'),
  ]);
});
