import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { invoke } from '../renderer/data/bridge';
import { sessionRow, startApp } from './app';
import { writeLecture } from './lecture';
import { makeProfile, sessionFolder, sessionId, writeMeeting } from './profile';
import { startModelServer } from './standIn/modelServer';

declare const orbelo: { invoke: typeof invoke };

test('what a preset asks for stands below the overview in its order, each for itself', async () => {
  const model = await startModelServer();
  const llm = { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'gemma' } as const;
  const userData = await makeProfile({ titles: ['Gate readers'], settings: { llm } });
  await writeMeeting(userData);
  const concepts = [{ fields: { term: 'Gate', definition: 'Where tickets are read' } }];
  await writeLecture(userData, { key_concepts: concepts }, { space: 'business' });
  const questions = join(sessionFolder(userData), 'open_questions.json');
  await writeFile(questions, '{ damaged');
  const app = await startApp({ userData });
  const page = app.window;
  try {
    await page.evaluate(async (sessionId) => {
      const { lens } = await orbelo.invoke('lenses:createPreset', {
        name: 'Mine',
        basedOn: 'meetings',
        artifactTypeIds: ['open_questions', 'summary', 'key_concepts', 'topics'],
      });
      const primary = { sessionId, extractionId: 'primary', lensId: lens.id };
      await orbelo.invoke('extractions:setLens', primary);
    }, sessionId());
    await page.reload();
    await sessionRow(page, 'Gate readers').click();

    const topics = page.getByRole('region', { name: 'Topics' });
    await topics.getByRole('button', { name: 'Generate' }).click();
    await topics.getByRole('button', { name: 'Re-generate' }).waitFor();
    await page.getByText('Where tickets are read').waitFor();
    const names = await page.locator('main section[id^=artifact-] h2').allTextContents();
    expect(names).toEqual([
      'summary',
      'Open questions',
      'Key concepts1',
      expect.stringMatching(/^Topics\d/),
    ]);
    // What can't be read is not offered to be replaced.
    const damaged = page.getByRole('region', { name: 'Open questions' });
    await damaged.getByRole('alert').waitFor();
    expect(await damaged.getByRole('button', { name: /generate/i }).count()).toBe(0);
    expect(await readFile(questions, 'utf8')).toBe('{ damaged');
  } finally {
    await app.stop();
    await model.stop();
    await rm(userData, { recursive: true, force: true });
  }
});
