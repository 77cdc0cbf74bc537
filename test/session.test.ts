import { access, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, sessionRow, startApp } from './app';
import { makeProfile, sessionFolder, writeMeeting, writeReading } from './profile';
import { startModelServer } from './standIn/modelServer';
import { installStandInModel, STAND_IN_RECOGNISER } from './standIn/recogniser';
import { say, writeSpeech } from './standIn/speech';

// The page of a session: what is done there is in the files, and only there where it belongs.

let app: RunningApp | null = null;
let userData: string;

afterEach(async () => {
  await app?.stop();
  app = null;
  await rm(userData, { recursive: true, force: true });
});

async function open(env: Record<string, string> = {}): Promise<Page> {
  await app?.stop();
  app = await startApp({ userData, env });
  await sessionRow(app.window, 'Gate readers').click();
  return app.window;
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const file = (name: string) => join(sessionFolder(userData), name);
const stored = async (name: string) => JSON.parse(await readFile(file(name), 'utf8'));

/** Edits are stored a moment after the last key. */
const becomes = (name: string, text: string) =>
  expect.poll(() => readFile(file(name), 'utf8'), { timeout: 5000 }).toBe(text);

const SUMMARY = `# The  rollout

Molde opens in __May__, *Ålesund* in June.
See [the plan](https://example.com/molde?a=1).

* Poles
    * Molde: 8 \\* 2
    * Ålesund
* Power

1) First
2) Second

| Port  |Opens|
|:------|---|
|Molde  |May |

~~~sh
open Molde   # today
~~~

- [ ] Ask in Molde
- [x] Call

<!-- kept -->
> Nobody knows`;

test('a corrected word changes that word of the summary, and nothing else', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeMeeting(userData, { 'summary.md': SUMMARY });
  const page = await open();
  await press(page, 'Edit summary');
  const editor = page.getByRole('textbox', { name: 'Edit summary' });
  /** Selects the first of these words that the page shows, and types over it. */
  const correct = async (word: string, typed: string) => {
    await editor.evaluate((root, word) => {
      const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
      while (texts.nextNode()) {
        const text = texts.currentNode as Text;
        const at = text.data.indexOf(word);
        if (at < 0) continue;
        getSelection()?.setBaseAndExtent(text, at, text, at + word.length);
        return;
      }
    }, word);
    await page.keyboard.type(typed);
  };
  let expected = SUMMARY.replaceAll('Molde', 'Kinn');
  for (const _ of SUMMARY.matchAll(/Molde/g)) await correct('Molde', 'Kinn');
  await becomes('summary.md', expected);
  await correct('8 * 2', '8 * 3');
  expected = expected.replace('8 \\* 2', '8 \\* 3');
  await becomes('summary.md', expected);

  // A new item in a list, then away from the page at once.
  await editor.locator('li', { hasText: 'Power' }).last().click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Tea & *cake*');
  await page.getByRole('button', { name: 'People' }).click();
  expected = expected.replace('* Power\n', '* Power\n* Tea & \\*cake\\*\n');
  await becomes('summary.md', expected);
});

test('tasks that are ticked, renamed, added and deleted are so in the file, and after a restart', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeMeeting(userData, { tasks: ['Order poles', 'Call Tomasz', 'Book a room'] });
  let page = await open();
  const tasks = () => page.getByRole('region', { name: /^Tasks/ });
  const titles = async () =>
    (await stored('tasks.json')).items.map((task: { title: string }) => task.title);
  // Two quick ones, neither of which may undo the other.
  await tasks().getByRole('checkbox', { name: 'Order poles' }).check();
  await tasks().getByRole('checkbox', { name: 'Book a room' }).check();
  await tasks().getByText('Call Tomasz').click();
  await page.keyboard.type(' Wilk');
  await page.keyboard.press('Enter');
  await tasks().getByText('Order poles').hover();
  await tasks().getByRole('button', { name: 'delete' }).first().click();
  const field = tasks().getByRole('textbox', { name: /add a task/ });
  await field.fill('Bring tea');
  await field.press('Enter');
  await page.keyboard.type('Bring milk');
  await page.keyboard.press('Enter');

  const wanted = ['Call Tomasz Wilk', 'Book a room', 'Bring tea', 'Bring milk'];
  await expect.poll(titles).toEqual(wanted);
  // What is still being typed as the window closes is kept too.
  await tasks().getByText('Bring tea').click();
  await page.keyboard.type(' and sugar');
  wanted[2] += ' and sugar';
  page = await open();
  for (const title of wanted) await tasks().getByRole('checkbox', { name: title }).waitFor();
  expect(await tasks().getByRole('checkbox', { name: 'Book a room' }).isChecked()).toBe(true);
  expect(await tasks().getByRole('checkbox').count()).toBe(4);
});

test('another reading is read in its place, and nothing done there changes the first', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeMeeting(userData);
  await writeReading(userData, 'r1', {
    'summary.md': 'For the board.',
    tasks: ['Sign the letter'],
  });
  const files = ['summary.md', 'tasks.json', 'decisions.json'];
  const before = await Promise.all(files.map((name) => readFile(file(name), 'utf8')));
  const page = await open();
  await press(page, 'Edit');
  await press(page, 'Board');
  await page.getByTitle('Back to overview').click();
  await page.getByText('For the board.').waitFor();
  const tasks = page.getByRole('region', { name: /^Tasks/ });
  await tasks.getByText('Sign the letter').waitFor();
  // What can't be stored can't be changed.
  expect(await tasks.getByRole('checkbox').count()).toBe(0);
  expect(await tasks.getByRole('textbox').count()).toBe(0);
  expect(await page.getByRole('button', { name: 'Edit summary' }).count()).toBe(0);

  // Corrected from here, a word changes the transcript that all readings share.
  await press(page, 'Edit');
  await press(page, 'correct a word');
  await page.getByLabel('Misheard word').fill('bilettverke');
  await page.getByLabel('Correct word').fill('Billettverket');
  await press(page, 'Replace all');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect((await stored('transcript.json')).utterances[1].text).toContain('Billettverket');
  expect(await Promise.all(files.map((name) => readFile(file(name), 'utf8')))).toEqual(before);
});

test('a misheard word is put right everywhere, and learned', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeMeeting(userData);
  const page = await open();
  const correct = async (misheard: string, word: string) => {
    await press(page, 'correct a word');
    await page.getByLabel('Misheard word').fill(misheard);
    await page.getByLabel('Correct word').fill(word);
    await page.keyboard.press('Enter');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  };
  await press(page, 'Edit');
  await correct('bilettverke', 'Billettverket');
  await correct('cat', 'Kat');
  await page.getByTitle('Back to overview').click();
  await page.getByText('We asked Billettverket.').waitFor();
  await page.getByText('Call Billettverket').waitFor();
  await page.getByText('The Kat of Billettverket is in the catalogue.').waitFor();
  await press(page, 'Copy all');
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  for (const text of ['Gate readers', 'We asked Billettverket.', '- [ ] Order poles']) {
    expect(copied).toContain(text);
  }
  expect(
    JSON.parse(await readFile(join(userData, 'dictionary.json'), 'utf8')).entries,
  ).toMatchObject([
    { term: 'Billettverket', aliases: ['bilettverke'] },
    { term: 'Kat', aliases: ['cat'] },
  ]);
});

test('two quick tags are kept, and the deleted sound leaves its transcript behind', async () => {
  userData = await makeProfile({ titles: ['Gate readers'] });
  await writeMeeting(userData);
  await mkdir(file('mic'));
  await writeFile(file('mic/000000.wav'), 'sound');
  let page = await open();
  await press(page, '+ tag');
  await page.keyboard.type('Rollout');
  await page.keyboard.press('Enter');
  await page.keyboard.type('supplier');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  await expect
    .poll(async () => (await stored('session.json')).tags)
    .toEqual(['weekly', 'rollout', 'supplier']);
  page = await open();
  for (const tag of ['rollout', 'supplier']) {
    await page.getByRole('article').getByText(tag, { exact: true }).waitFor();
  }

  await press(page, 'Edit');
  await page.getByTitle('Show storage details').click();
  await press(page, 'delete audio');
  await page.getByRole('alertdialog').getByRole('button').last().click();
  await page.getByText('No stored media').waitFor();
  await expect(access(file('mic'))).rejects.toThrow('ENOENT');
  await page.getByTitle('Back to overview').click();
  await page.getByText('Good morning.').waitFor();
});

test('a stopped transcription says so, and goes on from there', async () => {
  userData = await makeProfile({
    titles: ['Gate readers'],
    settings: { recordingAutoPipeline: { transcribe: true, summarize: false, extract: false } },
  });
  await installStandInModel(userData, { speed: 4 });
  await mkdir(file('mic'));
  await writeSpeech(
    file('mic/000000.wav'),
    [...say('shall we begin', 1), ...say('friday then', 20)],
    40,
  );
  const page = await open({ ORBELO_WHISPER_CLI: STAND_IN_RECOGNISER });
  await press(page, 'transcribe');
  await page.getByText('shall we begin').waitFor();
  await press(page, 'stop');
  await page.getByText(/^stopped — partial transcript saved/i).waitFor();
  expect(await page.getByRole('alert').count()).toBe(0);
  await page.getByRole('button', { name: /^resume/i }).click();
  // A click on a sentence plays it.
  await page.getByRole('region', { name: 'Transcript' }).getByText('friday then').click();
  const heard = () =>
    page.locator('audio').evaluate((sound: HTMLAudioElement) => !sound.paused && sound.currentTime);
  await expect.poll(heard, { timeout: 10_000 }).toBeGreaterThan(20);
});

test('a summary is read while it is written, also by who comes late', async () => {
  const model = await startModelServer();
  userData = await makeProfile({
    titles: ['Gate readers'],
    settings: { llm: { provider: 'ollama', ollamaUrl: model.url } },
  });
  const lines = Array.from({ length: 12 }, (_, index) => `Gate ${index} is ready for the readers.`);
  await writeMeeting(userData, { lines });
  const page = await open();
  const summary = page.getByRole('region', { name: 'summary' });
  model.misbehave('slow');
  await summary.getByTitle('Re-generate').click();
  await summary.getByText('Gate 1 is').waitFor();
  // Until the new one is whole, the old one can be read.
  await summary.getByText('We asked bilettverke.').waitFor();
  await page.getByRole('button', { name: 'People' }).click();
  await sessionRow(page).click();
  await summary.getByText('Gate 0 is').waitFor();
  expect(await readFile(file('summary.md'), 'utf8')).toBe('We asked bilettverke.\n');
  await expect
    .poll(() => readFile(file('summary.md'), 'utf8'), { timeout: 20_000 })
    .toMatch(/Gate 11/);
  await summary.getByText('We asked bilettverke.').waitFor({ state: 'detached' });
  await model.stop();
});
