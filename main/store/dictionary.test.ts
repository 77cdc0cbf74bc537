import { expect, test } from 'vitest';
import { applyDictionaryToSession } from '../ai/transcriptCorrections';
import {
  addAlias,
  addEntry,
  getDictionary,
  glossaryLines,
  promptHintTerms,
  updateEntry,
} from './dictionary';
import { writeSession } from './testSessions';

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

test('misheard terms are put right as whole words, the longest form first', async () => {
  await addEntry({ term: 'Tavi', aliases: ['tavy'] });
  await addEntry({ term: 'Tavi Roon', aliases: ['tavy rune', 'c++'] });
  const text = 'Tavy rune and tavy use orbello, not orbellos. C++!';
  await writeSession(
    'misheard',
    {},
    {
      'transcript.json': {
        schemaVersion: 1,
        sessionId: 'misheard',
        speakers: [],
        utterances: [{ id: 'u0', speakerId: 's', startSec: 0, endSec: 1, text }],
      },
    },
  );
  expect(await applyDictionaryToSession('misheard')).toEqual({
    replaced: 4,
    utterancesChanged: 1,
    byTerm: [
      { term: 'Orbelo', count: 1 },
      { term: 'Tavi', count: 1 },
      { term: 'Tavi Roon', count: 2 },
    ],
  });
  expect(await applyDictionaryToSession('misheard')).toMatchObject({ utterancesChanged: 0 });
  await expect(applyDictionaryToSession('none')).rejects.toThrow('no transcript yet');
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
