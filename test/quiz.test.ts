import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, startApp } from './app';
import { makeProfile, sessionFolder, sessionId } from './profile';
import { type ModelServer, startModelServer } from './standIn/modelServer';

let app: RunningApp;
let model: ModelServer;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await model?.stop();
  await rm(userData, { recursive: true, force: true });
});

test('a quiz on a course, by keyboard: a wrong answer goes deeper, and what was answered is kept', async () => {
  model = await startModelServer();
  const llm = { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'gemma' } as const;
  userData = await makeProfile({
    titles: ['Fjords and sills'],
    settings: { productMode: 'study', llm },
  });
  await writeCourse();
  app = await startApp({ userData });
  const page = app.window;
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await page
    .getByRole('button', { name: /^Oceanography/ })
    .first()
    .click();
  await page.getByRole('button', { name: 'Quiz the course' }).press('Enter');
  await page.getByRole('button', { name: 'Start quiz' }).press('Enter');

  // The focus stands at the question: its answers come next.
  const options = page.getByRole('dialog').getByRole('button', { name: /^(?!Close)/ });
  const question = page.getByRole('dialog').locator('p:focus');
  await page.getByText('Question 1 of 10').waitFor();
  await question.waitFor();
  const texts = await options.allTextContents();
  const wrong = texts.indexOf('Nothing');
  await press(...Array(wrong + 1).fill('Tab'), 'Enter');
  await page.getByText('Incorrect', { exact: true }).first().waitFor();
  await page.getByText('A deeper follow-up question was added.').waitFor();
  await press('Enter');
  await page.getByText(/^Question 2 of/).waitFor();
  await question.waitFor();
  await press('Tab', 'Enter');
  await page.getByRole('button', { name: 'Next question' }).waitFor();
  await page.getByRole('button', { name: 'Stop & see results' }).press('Enter');
  await page.getByText(/of 2 correct/).waitFor();

  const kept = join(userData, 'folder-quiz', 'f0.json');
  await expect
    .poll(async () => JSON.parse(await readFile(kept, 'utf8').catch(() => 'null')))
    .toMatchObject({ attempts: [{ total: 2, questionCount: 10, answers: [{ scorePct: 0 }, {}] }] });
});

/** One lecture with flashcards, in a folder of its own. */
async function writeCourse(): Promise<void> {
  const folder = sessionFolder(userData);
  const record = JSON.parse(await readFile(join(folder, 'session.json'), 'utf8'));
  const cards = ['a sill', 'slack water', 'a fjord', 'a neap tide'].map((thing, number) => ({
    id: `a${number}`,
    fields: { front: `What is ${thing}?`, back: `What the lecture calls ${thing}` },
    reviewed: false,
  }));
  const of = { schemaVersion: 1, sessionId: sessionId(), extractionId: 'primary' };
  const at = '2025-06-02T08:00:00.000Z';
  const course = { id: 'f0', name: 'Oceanography', kind: 'manual', space: 'study', parentId: null };
  const files = {
    [join(folder, 'session.json')]: { ...record, space: 'study' },
    [join(folder, 'flashcards.json')]: { ...of, artifactTypeId: 'flashcards', items: cards },
    [join(userData, 'folders.json')]: {
      schemaVersion: 3,
      folders: [{ ...course, createdAt: at, updatedAt: at, sessionIds: [sessionId()] }],
    },
  };
  for (const [path, content] of Object.entries(files)) {
    await writeFile(path, JSON.stringify(content));
  }
}
