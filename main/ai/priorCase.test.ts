import { expect, test } from 'vitest';
import { createFolder } from '../store/folders';
import { document, writeSession } from '../store/testSessions';
import { buildPriorCase, priorCaseContext } from './priorCase';

test('the earlier meetings of the case, by the moment they began', async () => {
  const facts = (id: string, ...items: object[]) => ({
    'case_facts.json': {
      ...document(id, {
        items: items.map((fields, index) => ({ id: `a${index}`, fields, reviewed: false })),
      }),
      extractionId: 'primary',
      artifactTypeId: 'case_facts',
    },
  });
  await writeSession('now', { startedAt: '2026-03-01T12:00:00+02:00' });
  // Reads later as a text, but was half an hour earlier.
  await writeSession(
    'before',
    { title: 'First', startedAt: '2026-03-01T09:30:00Z' },
    {
      ...facts(
        'before',
        { statement: 'The door was open', basis: 'Kari' },
        { kind: 'claim', statement: 'It rained' },
      ),
    },
  );
  await writeSession(
    'after',
    { startedAt: '2026-03-01T10:30:00Z' },
    facts('after', { statement: 'Later' }),
  );
  await createFolder({
    name: 'Case',
    kind: 'manual',
    space: 'legal',
    sessionIds: ['now', 'before', 'after'],
  });
  expect(await priorCaseContext('now')).toEqual({
    priorCase: '### 2026-03-01 — First\n- [unclear] The door was open (Kari)\n- [claim] It rained',
  });
  expect(await priorCaseContext('before')).toBeNull();
});

test('the oldest meetings go when there is too much', () => {
  const meeting = (title: string) => ({
    title,
    startedAt: '2026-01-01T00:00:00Z',
    facts: [{ fields: { statement: title.repeat(13_000) } }],
    questions: [],
  });
  const text = buildPriorCase([meeting('a'), meeting('b')]);
  expect(text).toContain('— b\n');
  expect(text).not.toContain('— a\n');
});
