import { expect, test } from 'vitest';
import { z } from 'zod';
import { findRecords, jsonSchemaOf } from './modelRecords';
import { ifKnown, normaliseSourceIds } from './structuredOutput';

const Task = z.object({
  title: z.string().min(1).max(20),
  assignee: ifKnown(20),
  kind: z.enum(['Call', 'Mail']).optional(),
  sources: z.array(z.string()),
});
const call = { title: 'Call', sources: [] };
const mail = { title: 'Mail', sources: ['u1'] };

test.each([
  { answer: '[{"title": "Call"}, {"title": "Mail", "sources": ["u1"]},]', records: [call, mail] },
  { answer: 'As in [1] and [u17], "so:\n```json\n[{"title": "Call"}]\n```', records: [call] },
  { answer: '{"title": "Call"}', records: [call] },
  {
    answer: '{"title": "Call"}\n{"title": "Mail", "sources": "u1"}\nThat is all.',
    records: [call, mail],
  },
  { answer: '{"title": "Tasks", "tasks": [{"title": "Call"}]}', records: [call] },
  {
    answer: '[{"title": "Call"}, {"title": "Mail", "sources": ["u1"]}, {"title": "Ma',
    records: [call, mail],
  },
  {
    answer: '[{"title": 7, "assignee": "N/A", "kind": "mail"}]',
    records: [{ title: '7', assignee: undefined, kind: 'Mail', sources: [] }],
  },
  {
    answer: '[{"title": "A title that is much too long", "kind": "?"}]',
    records: [{ ...call, title: 'A title that is much' }],
  },
  { answer: 'Nothing here: []', records: [] },
  { answer: '{"tasks": []}', records: [] },
  // Empty lists that say nothing about there being no task.
  { answer: '{"task": "Call", "sources": []}', records: null },
  { answer: '[{"sources": [], "title": "Ca', records: null },
  { answer: '["Call"]', records: null },
  { answer: 'There is nothing to list.', records: null },
])('the records in $answer', ({ answer, records }) => {
  expect(findRecords(answer, Task)).toStrictEqual(records);
});

test('records may be texts', () => {
  const Tag = z.string().regex(/\p{L}/u);
  expect(findRecords('After [1]: ["budget", " hiring ", 3]', Tag)).toEqual(['budget', 'hiring']);
});

test('a server learns the form without its limits', () => {
  const text = { type: 'string' };
  expect(jsonSchemaOf(Task)).toEqual({
    type: 'object',
    properties: {
      title: text,
      assignee: text,
      kind: { type: 'string', enum: ['Call', 'Mail'] },
      sources: { type: 'array', items: text },
    },
    required: ['title', 'sources'],
  });
});

test('an answer of nothing but brackets is read in no time', () => {
  for (const text of ['['.repeat(200_000), '```json'.padEnd(200_000, '\n'), '{['.repeat(90_000)]) {
    expect(findRecords(text, Task)).toBeNull();
  }
  expect(findRecords(`${'['.repeat(90_000)}${']'.repeat(90_000)}`, Task)).toBeNull();
});

test('cited utterances are those that exist, each once, however they are written', () => {
  const cited = ['[u1]', ' u1 ', 'u2, u3', 'u9', '3', ''];
  expect(normaliseSourceIds(cited, new Set(['u1', 'u2', 'u3']))).toEqual(['u1', 'u2', 'u3']);
});
