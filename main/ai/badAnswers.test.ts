import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import type { Manner, ModelServer } from '../../test/standIn/modelServer';
import { patchSettings } from '../core/settings';
import { tellDeleted } from '../store/deletions';
import { sessionDir } from '../store/foundations';
import { addTask, updateTask } from '../store/itemEdits';
import { writeSession } from '../store/testSessions';
import { pushLlmConfigToWorker, testLlm } from './llmConfig';
import { runExtractionLensPipeline } from './readingPipeline';
import { generateSummary } from './summary';
import { generateTasks } from './tasksAndDecisions';
import { startTestModel } from './testModel';
import { generateTitleSuggestion } from './titleSuggestion';
import { aiWorker } from './worker';

let model: ModelServer;
beforeAll(async () => {
  model = await startTestModel();
});
afterAll(() => model.stop());

function sessionWith(id: string, lines: string[]) {
  const utterances = lines.map((text, index) => ({
    id: `u${index}`,
    speakerId: `spk_${index}`,
    startSec: index,
    endSec: index + 1,
    text,
  }));
  const transcript = { schemaVersion: 1, sessionId: id, language: 'en', speakers: [], utterances };
  return writeSession(id, {}, { 'transcript.json': transcript });
}

const soon = (check: () => void) => vi.waitFor(check, 20_000);

const tasksOf = async (id: string) => {
  const text = await readFile(join(sessionDir(id), 'tasks.json'), 'utf8');
  return JSON.parse(text).items.map(({ title }: { title: string }) => title);
};

test('the user’s own tasks stay, whatever the model answers', async () => {
  const lines = ['Kari will call', 'Ola will write', 'Per will wait'];
  await sessionWith('mine', lines);
  await generateTasks('mine');
  await addTask('mine', { title: 'Mine' });
  await updateTask('mine', 't0', { notes: 'at noon' });
  const own = ['Kari will call', 'Mine'];

  const answers: [Manner, string[]][] = [
    ['well', ['Ola will write', 'Per will wait', ...own]],
    ['one', own],
    ['lines', ['Ola will write', 'Per will wait', ...own]],
    ['cut', ['Ola will write', ...own]],
  ];
  for (const [manner, titles] of answers) {
    model.misbehave(manner);
    await generateTasks('mine');
    expect(await tasksOf('mine'), manner).toEqual(titles);
  }
  const failures: Manner[][] = [
    ['prose', 'blank'],
    ['page'],
    ['redirect'],
    ['endless'],
    ['break-off'],
  ];
  for (const manners of failures) {
    model.misbehave(...manners);
    await expect(generateTasks('mine'), manners[0]).rejects.toThrow(/^llm-/);
    expect(await tasksOf('mine')).toEqual(['Ola will write', ...own]);
  }
});

test('reasoning is in no notes and no title, and leaves the window when it turns out to be some', async () => {
  await sessionWith('aloud', ['We talked about the harbour']);
  let shown = '';
  const send = (_: string, { delta = '', restart }: { delta?: string; restart?: true }) => {
    shown = (restart ? '' : shown) + delta;
  };
  vi.spyOn(platform.windows, 'all')
    .mockReturnValueOnce([])
    .mockReturnValue([{ send } as never]);
  model.misbehave('aloud', 'aloud');
  const { text } = await generateSummary('aloud');
  expect(text).toBe('## Notes\n- We talked about the harbour');
  expect(shown).toBe(text);
  expect((await generateTitleSuggestion('aloud')).title).toBe('talked about harbour');
});

test('a chat that hangs ends with its session, and keeps neither the test nor new settings waiting', async () => {
  await sessionWith('hung', ['Kari will call']);
  model.misbehave('silent');
  const deleted = generateTasks('hung');
  await soon(() => expect(model.chats.at(-1)!.user).toContain('Kari'));
  expect(await testLlm()).toMatchObject({ ok: true });
  const hanging = model.chats.at(-2)!;
  await tellDeleted('sessions', 'hung');
  await expect(deleted).rejects.toThrow('cancelled');
  await soon(() => expect(hanging.isLeft).toBe(true));

  model.misbehave('silent');
  const asked = model.chats.length;
  const moved = generateTasks('hung');
  await soon(() => expect(model.chats.length).toBe(asked + 1));
  await patchSettings({ llm: { provider: 'ollama', ollamaUrl: model.url, ollamaModel: 'other' } });
  await pushLlmConfigToWorker();
  expect((await moved).tasks.items).toHaveLength(1);
  expect(model.chats.at(-1)!.model).toBe('other');

  model.misbehave('silent');
  const message = { role: 'user' as const, content: 'Well?' };
  const late = aiWorker.call('worker:llmChat', { messages: [message] }, { timeoutMs: 300 });
  await expect(late).rejects.toThrow('llm-slow');
  await soon(() => expect(model.chats.at(-1)!.isLeft).toBe(true));
});

test('a reading fails when no model has written any of it, though a step needed none', async () => {
  await sessionWith('case', ['The fence was moved']);
  model.misbehave(...Array<Manner>(8).fill('refuse'));
  await expect(runExtractionLensPipeline('case', 'primary', 'legal')).rejects.toThrow(
    'llm-refused',
  );
});
