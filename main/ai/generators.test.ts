import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import type { ModelServer } from '../../test/standIn/modelServer';
import { patchSettings } from '../core/settings';
import { appendArtifactItem, updateArtifactItem } from '../store/artifacts';
import { sessionDir } from '../store/foundations';
import { addTask } from '../store/itemEdits';
import { writeSession } from '../store/testSessions';
import { generateMentions } from './findMentions';
import { generateArtifact } from './lensArtifacts';
import { pushLlmConfigToWorker } from './llmConfig';
import { createReading, runExtractionLensPipeline } from './readingPipeline';
import { generateSummary } from './summary';
import { generateTagSuggestions } from './tagSuggestions';
import { generateDecisions, generateTasks } from './tasksAndDecisions';
import { startTestModel } from './testModel';
import { generateTitleSuggestion } from './titleSuggestion';
import { translateSummary, translateTasks } from './translations';

let model: ModelServer;
beforeAll(async () => {
  model = await startTestModel();
});
afterAll(() => model.stop());

/** A session in which these lines were said, ten seconds apart. */
function sessionWith(id: string, lines: string[], files: Record<string, unknown> = {}) {
  return writeSession(
    id,
    {},
    {
      'transcript.json': {
        schemaVersion: 1,
        sessionId: id,
        language: 'en',
        speakers: [{ id: 'spk_self', label: 'You' }],
        utterances: lines.map((text, index) => ({
          id: `u${index}`,
          speakerId: 'spk_self',
          startSec: index * 10,
          endSec: index * 10 + 9,
          text,
        })),
      },
      ...files,
    },
  );
}

const textOf = (sessionId: string, name: string) =>
  readFile(join(sessionDir(sessionId), name), 'utf8');

test('a summary is told word by word, and only a whole one replaces the old', async () => {
  await sessionWith('notes', ['We talked about the harbour', 'Um, and, uh, about boats']);
  const sent: { delta: string }[] = [];
  const window = { send: (_name: string, payload: never) => sent.push(payload) };
  vi.spyOn(platform.windows, 'all').mockReturnValue([window as never]);

  const { text } = await generateSummary('notes');
  expect(text).toBe('## Notes\n- We talked about the harbour and, about boats');
  expect(await textOf('notes', 'summary.md')).toBe(text);
  const deltas = sent.filter(({ delta }) => delta).map(({ delta }) => delta);
  expect(deltas.length).toBeGreaterThan(5);
  expect(deltas.join('')).toBe(text);

  for (const manner of ['error', 'break-off', 'blank'] as const) {
    model.misbehave(manner);
    await expect(generateSummary('notes')).rejects.toThrow();
  }
  expect(await textOf('notes', 'summary.md')).toBe(text);
});

test('of silence the model is asked nothing', async () => {
  await sessionWith('silence', ['[BLANK_AUDIO]', 'Um.']);
  const asked = model.chats.length;
  await expect(generateSummary('silence')).rejects.toThrow('no-speech');
  await expect(generateTasks('silence')).rejects.toThrow('no-speech');
  expect(model.chats.length).toBe(asked);
});

test('a long transcript is read in parts; what both name is kept once, with sources that exist', async () => {
  const filler = 'We went through the figures of the year again and found nothing new. '.repeat(10);
  const lines = Array.from({ length: 220 }, (_, index) => `${index}: ${filler}`);
  lines[3] = 'Kari will call the bank';
  lines[200] = 'kari will call the bank';
  lines[210] = 'Ola will book the room';
  await sessionWith('long', lines);
  const asked = model.chats.length;
  const { tasks } = await generateTasks('long');
  expect(model.chats.length - asked).toBe(2);
  expect(tasks.items).toMatchObject([
    { id: 't0', title: 'Kari will call the bank', sources: ['u3'], reviewed: false, done: false },
    { id: 't1', title: 'Ola will book the room', sources: ['u210'] },
  ]);
  expect(JSON.parse(await textOf('long', 'tasks.json'))).toEqual(tasks);

  model.misbehave('well', 'busy', 'busy', 'busy');
  await expect(generateTasks('long')).rejects.toThrow('503');
  expect(JSON.parse(await textOf('long', 'tasks.json'))).toEqual(tasks);
});

test('JSON is found in whatever surrounds it; prose brings exactly one repair', async () => {
  await sessionWith('json', ['We agreed on blue']);
  const asked = model.chats.length;
  model.misbehave('wrapped');
  expect((await generateDecisions('json')).decisions.items).toMatchObject([
    { text: 'We agreed on blue' },
  ]);
  expect(model.chats.length - asked).toBe(1);
  model.misbehave('prose', 'well');
  expect((await generateDecisions('json')).decisions.items).toHaveLength(1);
  expect(model.chats.length - asked).toBe(3);
  model.misbehave('prose', 'prose');
  await expect(generateDecisions('json')).rejects.toThrow('llm-failed');
  expect(model.chats.length - asked).toBe(5);
});

test('new cards take new numbers; the user’s own and annotated ones stay', async () => {
  await sessionWith('cards', ['Boats float', 'Stones sink']);
  const draw = async () =>
    (await generateArtifact('cards', 'flashcards')).artifact.items.map(({ id, fields }) => [
      id,
      fields.front,
    ]);
  expect(await draw()).toEqual([
    ['a0', 'Boats float'],
    ['a1', 'Stones sink'],
  ]);
  await appendArtifactItem('cards', 'flashcards', 'primary', { front: 'Mine', back: '' });
  await updateArtifactItem('cards', 'flashcards', 'primary', 'a1', { fields: { note: 'why?' } });
  const redrawn = [
    ['a3', 'Boats float'],
    ['a1', 'Stones sink'],
    ['a2', 'Mine'],
  ];
  expect(await draw()).toEqual(redrawn);
  await updateArtifactItem('cards', 'flashcards', 'primary', 'a3', { reviewed: true });
  expect(await draw()).toEqual(redrawn);
});

test('no card takes the number, and so the review dates, of one that is gone', async () => {
  await sessionWith('gone', ['Boats float', 'Stones sink']);
  const draw = async () => (await generateArtifact('gone', 'flashcards')).artifact.items;
  expect(await draw()).toHaveLength(2);
  model.misbehave('none');
  expect(await draw()).toEqual([]);
  const card = { front: 'Mine', back: '' };
  expect(await appendArtifactItem('gone', 'flashcards', 'primary', card)).toEqual({ itemId: 'a2' });
  expect((await draw()).map(({ id }) => id)).toEqual(['a3', 'a4', 'a2']);
});

test('two hearings are two deadlines, and one that was heard twice is one', async () => {
  const days = ['2026-03-01', '2026-05-01', '2026-03-01'];
  await sessionWith(
    'court',
    days.map((day) => `Hearing on ${day}`),
  );
  const { artifact } = await generateArtifact('court', 'case_deadlines');
  expect(artifact.items.map(({ fields }) => fields.date)).toEqual(days.slice(0, 2));
});

test('a reading follows its lens; a step that fails does not stop the next', async () => {
  await sessionWith('lecture', ['Boats float on water']);
  model.misbehave('blank'); // the summary
  const reading = await createReading('lecture', 'student');
  const files = await readdir(join(sessionDir('lecture'), 'extractions', reading.id));
  expect(files.sort()).toEqual([
    'concept_relations.json',
    'flashcards.json',
    'key_concepts.json',
    'open_questions.json',
    'topics.json',
  ]);
  // Links find the terms that they join.
  const { user } = model.chats.findLast(({ user }) => user.includes('"prerequisite_of"'))!;
  expect(user).toContain('each written exactly so:\n- Boats float on water\n');
});

test('mentions keep what the user did with them', async () => {
  const mention = { kind: 'person', sources: ['u0'], reviewed: false };
  await sessionWith('people', ['Then we asked Kari about it', 'And then Ola came'], {
    'mentions.json': {
      schemaVersion: 1,
      sessionId: 'people',
      items: [
        { ...mention, id: 'm4', name: 'kari', dismissed: true, personId: 'p1' },
        { ...mention, id: 'm5', name: 'Nobody', reviewed: true },
        { ...mention, id: 'm6', name: 'Added', reviewed: true, sources: [] },
      ],
    },
  });
  expect((await generateMentions('people')).mentions.items).toEqual([
    { ...mention, id: 'm4', name: 'Kari', dismissed: true, personId: 'p1' },
    { ...mention, id: 'm7', name: 'Ola', sources: ['u1'] },
    { ...mention, id: 'm6', name: 'Added', reviewed: true, sources: [] },
  ]);
});

test('a translation is kept until its document changes, and an empty one is none', async () => {
  const folder = await sessionWith('norsk', ['Hello'], { 'summary.md': 'Hello' });
  const translate = () => translateSummary('norsk', 'nb');
  model.misbehave('blank');
  await expect(translate()).rejects.toThrow('empty translation');
  const first = { text: 'Hello (Norwegian (Bokmål))', cached: false };
  expect(await translate()).toEqual(first);
  expect(await translate()).toEqual({ ...first, cached: true });
  await writeFile(join(folder, 'summary.nb.md'), '');
  expect(await translate()).toEqual(first);
  await writeFile(join(folder, 'summary.md'), 'Goodbye');
  expect(await translate()).toEqual({ text: 'Goodbye (Norwegian (Bokmål))', cached: false });

  await generateTasks('norsk');
  await addTask('norsk', { title: 'Call', notes: 'soon' });
  const { items } = await translateTasks('norsk', 'nb');
  expect(items).toMatchObject([
    {
      id: 't0',
      title: 'Call (Norwegian (Bokmål))',
      notes: 'soon (Norwegian (Bokmål))',
      reviewed: true,
    },
  ]);
});

test('without a model every generator says so and touches no file', async () => {
  const folder = await sessionWith('alone', ['Kari will call'], { 'summary.md': 'Old notes' });
  const before = await contentsOf(folder);
  await patchSettings({ llm: { provider: 'mock' } });
  await pushLlmConfigToWorker();
  for (const generate of [
    () => generateSummary('alone', 'nb'),
    () => generateTasks('alone', 'nb'),
    () => generateDecisions('alone'),
    () => generateArtifact('alone', 'flashcards'),
    () => generateArtifact('alone', 'case_developments'),
    () => generateMentions('alone'),
    () => generateTitleSuggestion('alone'),
    () => generateTagSuggestions('alone'),
    () => translateSummary('alone', 'nb'),
    () => runExtractionLensPipeline('alone', 'primary', 'student'),
  ]) {
    await expect(generate()).rejects.toThrow('no-llm');
  }
  expect(await contentsOf(folder)).toEqual(before);
});

async function contentsOf(folder: string): Promise<string[][]> {
  const names = (await readdir(folder)).sort();
  return Promise.all(names.map(async (name) => [name, await readFile(join(folder, name), 'utf8')]));
}
