import { rm } from 'node:fs/promises';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, startApp } from './app';
import { writeLecture } from './lecture';
import { makeProfile, writeMeeting } from './profile';
import { startModelServer } from './standIn/modelServer';

let app: RunningApp | null = null;
let userData: string;

afterEach(async () => {
  await app?.stop();
  app = null;
  await rm(userData, { recursive: true, force: true });
});

test('the first card studied brings a level and a badge, and the Study Home follows', async () => {
  userData = await makeProfile({ titles: ['Tides'] });
  const cards = [0, 1, 2].map((number) => ({ fields: { front: `Question ${number}`, back: 'x' } }));
  await writeLecture(userData, { flashcards: cards });
  app = await startApp({ userData });
  const page = app.window;
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.getByRole('button', { name: 'Study', exact: true }).click();

  const study = page.getByRole('button', { name: 'Study now · 0 due · 3 new' });
  await study.focus();
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').getByText('Question 0').first().waitFor();
  await page.keyboard.press('Space');
  await page.keyboard.press('3');

  await page.getByRole('dialog', { name: 'Level 2' }).waitFor();
  expect(await page.locator('[class*=confetti] > *').count()).toBe(0);
  await page.keyboard.press('Enter');
  await page.getByRole('dialog', { name: 'First card' }).waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('2 / 3').waitFor();
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Study now · 0 due · 2 new' }).waitFor();
  const home = page.getByRole('main');
  await home.getByText('Goal met!').waitFor();
  await home.getByText('1/14').waitFor();
  expect(await home.getByText('Best: 1d').count()).toBe(1);
});

test('a quiz begun on the Study Home leads back to it', async () => {
  const model = await startModelServer();
  try {
    const llm = { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'stand-in' } as const;
    userData = await makeProfile({ titles: ['Tides'], settings: { llm } });
    await writeLecture(userData, { flashcards: [{ fields: { front: 'What pulls?', back: 'x' } }] });
    await writeMeeting(userData);
    app = await startApp({ userData });
    const page = app.window;
    await page.getByRole('button', { name: 'Study', exact: true }).click();
    await page.getByRole('button', { name: 'Quiz me' }).click();
    await page.getByRole('button', { name: 'Start quiz' }).click();
    await page.getByText(/^Question 1/).waitFor();
    await page.keyboard.press('Escape');
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    await page.getByRole('button', { name: 'Quiz me' }).click();
    await page.getByRole('button', { name: 'Start quiz' }).waitFor();
  } finally {
    await model.stop();
  }
});
