import { expect, test } from 'vitest';
import {
  addAlias,
  addEntry,
  getDictionary,
  glossaryLines,
  promptHintTerms,
  updateEntry,
} from './dictionary';

test('a term is kept once, with every way it was misheard', async () => {
  const { id } = await addEntry({ term: ' Orbelo ', aliases: ['orbello', 'ORBELO', 'or below'] });
  await Promise.all([addAlias('orbelo', 'Orbello'), addAlias('orbelo', 'our bellow')]);
  await addEntry({ term: 'ORBELO', note: ' the program ' });
  expect(glossaryLines(await getDictionary())).toEqual([
    '- Orbelo (often misheard as: orbello, or below, our bellow) — the program',
  ]);
  expect(await updateEntry(id, { term: 'or below', note: null })).toMatchObject({
    aliases: ['orbello', 'our bellow'],
  });
  await updateEntry(id, { term: 'Orbelo' });
});

test('the recogniser is told the terms changed last, as many as fit', () => {
  const entries = Array.from({ length: 400 }, (_, index) => ({
    id: String(index),
    term: String(index).padStart(10, 'x'),
    aliases: [],
    createdAt: 0,
    updatedAt: index,
  }));
  const terms = promptHintTerms({ version: 1, entries }).split(', ');
  expect(terms).toHaveLength(66);
  expect(terms[0]).toBe('xxxxxxx399');
});
