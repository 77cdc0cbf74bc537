import { readFile, writeFile, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'vitest';
import { startApp } from './app';
import { writeLecture } from './lecture';
import { makeProfile, sessionFolder, sessionId, writeMeeting } from './profile';
import { startModelServer } from './standIn/modelServer';

const S = '/tmp/t22/shots/';
const log = (...a: unknown[]) => console.log(...a);
async function step(name: string, fn: () => Promise<unknown>) {
  const t = Date.now();
  try { const r = await fn(); log('OK  ', name, Date.now() - t, r ?? ''); } catch (e) { log('FAIL', name, String(e).slice(0, 400)); }
}
test('A', { timeout: 400000 }, async () => {
  const model = await startModelServer();
  const llm = { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'gemma' } as const;
  const userData = await makeProfile({ titles: ['Fjords', 'Tides'], settings: { productMode: 'study', llm } });
  for (const n of [0, 1]) await writeMeeting(userData, { lines: ['One.', 'Two.', 'Three.', 'Four.', 'Five.'] }, n);
  await writeLecture(userData, { flashcards: [0, 1, 2].map((i) => ({ fields: { front: `Question ${i}`, back: `Answer ${i}` } })), key_concepts: [{ fields: { term: 'Big O', definition: 'growth' } }] });
  await writeLecture(userData, { key_concepts: [{ fields: { term: 'big-o', definition: 'How a cost grows with the size of the input' } }] }, { number: 1 });
  const at = '2025-06-02T08:00:00.000Z';
  await writeFile(join(userData, 'folders.json'), JSON.stringify({ schemaVersion: 3, folders: [{ id: 'f0', name: 'Oceanography', kind: 'manual', space: 'study', parentId: null, createdAt: at, updatedAt: at, sessionIds: [sessionId(0), sessionId(1)] }] }));
  // the grade can't be kept
  const state = join(sessionFolder(userData), 'review-state.json');
  await mkdir(state);
  await writeFile(join(state, 'x'), '');
  const app = await startApp({ userData });
  const page = app.window;
  page.setDefaultTimeout(15000);
  const shot = (n: string) => page.screenshot({ path: `${S}${n}.png` });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await step('open course', async () => { await page.getByRole('button', { name: /^Oceanography/ }).first().click(); await page.getByRole('button', { name: /^Study now/ }).waitFor(); await shot('course'); });
  await step('grade fails', async () => {
    await page.getByRole('button', { name: /^Study now/ }).click();
    await page.getByText('1 / 3').waitFor();
    await page.keyboard.press('Space'); await shot('turned'); await page.keyboard.press('3');
    await page.waitForTimeout(1500); await shot('gradefails');
    await page.keyboard.press('Escape');
  });
  await rm(state, { recursive: true });
  await step('concepts', async () => {
    await page.getByRole('button', { name: 'Play concepts' }).first().click();
    await page.getByText('2 lectures').waitFor(); await shot('concepts'); await page.keyboard.press('Escape');
  });
  await step('one card reviewed', async () => {
    await page.getByRole('button', { name: /^Study now/ }).click();
    for (const k of ['Space', '3', 'Space', '3', 'Space', '3']) { await page.keyboard.press(k); await page.waitForTimeout(100); }
    await page.waitForTimeout(1500); await shot('done');
    for (let i = 0; i < 4; i++) { await page.keyboard.press('Enter'); await page.waitForTimeout(700); await shot('done' + i); }
    await page.keyboard.press('Escape');
  });
  await step('quiz attempt not saved', async () => {
    await page.waitForTimeout(500);
    await mkdir(join(userData, 'folder-quiz'), { recursive: true });
    await mkdir(join(userData, 'folder-quiz', 'f0.json', 'x'), { recursive: true });
    await page.getByRole('button', { name: 'Quiz the course' }).click();
    await page.getByRole('button', { name: 'Start quiz' }).click();
    await page.getByText(/^Question 1 of/).waitFor(); await shot('quizq1');
    await page.getByRole('dialog').getByRole('button').nth(0).click();
    await page.waitForTimeout(800); await shot('quizfeedback');
    await page.getByRole('button', { name: 'Stop & see results' }).click();
    await page.waitForTimeout(1500); await shot('quizresults');
    await page.getByRole('button', { name: 'Close' }).first().click();
    await page.waitForTimeout(1000); await shot('afterquiz');
  });
  log(app.log().slice(0, 3000));
  await app.stop(); await model.stop();
  await rm(userData, { recursive: true, force: true });
});
