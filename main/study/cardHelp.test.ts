import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ModelServer } from '../../test/standIn/modelServer';
import { startTestModel } from '../ai/testModel';
import { readArtifact } from '../store/artifacts';
import { document, writeSession } from '../store/testSessions';
import { deeperCard, explainCard, exploreStudyItem } from './cardHelp';

let model: ModelServer;
beforeAll(async () => {
  model = await startTestModel();
});
afterAll(() => model.stop());

const card = { front: 'What bends light?', back: 'Glass' };

test('a card is explained from the summary of its lecture', async () => {
  await writeSession('optics', {}, { 'summary.md': '- Light is slower in glass' });
  const { explanation } = await explainCard('optics', { ...card, style: 'code' });
  expect(explanation).toContain('Light is slower in glass');
  const { system, user } = model.chats.at(-1)!;
  expect(system).toContain('code block');
  expect(user).toContain('Flashcard question: What bends light?');
  model.misbehave('blank');
  await expect(explainCard('optics', card)).rejects.toThrow('no explanation produced');
  await expect(explainCard('../x', card)).rejects.toThrow('invalid sessionId');
});

test('an open question is answered, also without anything to go by', async () => {
  await writeSession('bare');
  await exploreStudyItem('bare', { text: 'x'.repeat(5000), kind: 'question' });
  const { user } = model.chats.at(-1)!;
  expect(user).toBe(
    `Question: ${'x'.repeat(2048)}\n\nLecture material:\n(no extra context available)`,
  );
});

test('a deeper card joins the reading', async () => {
  const utterance = { speakerId: 's1', startSec: 1, endSec: 2, text: 'Light bends in glass.' };
  const transcript = { speakers: [{ id: 's1' }], utterances: [{ id: 'u0', ...utterance }] };
  await writeSession('waves', {}, { 'transcript.json': document('waves', transcript) });
  const { itemKey, front, back } = await deeperCard('waves', card);
  expect(itemKey).toBe('primary/flashcards/a0');
  expect((await readArtifact('waves', 'flashcards'))?.items).toMatchObject([
    { fields: { front, back }, added: true },
  ]);
  model.misbehave('prose', 'prose');
  await expect(deeperCard('waves', card)).rejects.toThrow('llm-failed');
  expect((await readArtifact('waves', 'flashcards'))?.items).toHaveLength(1);
});
