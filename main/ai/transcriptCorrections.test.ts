import { expect, test } from 'vitest';
import { addEntry } from '../store/dictionary';
import { writeSession } from '../store/testSessions';
import { applyDictionaryToSession } from './transcriptCorrections';

test('misheard terms are put right as whole words, the longest form first', async () => {
  await addEntry({ term: 'Orbelo', aliases: ['orbello'] });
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
  await expect(applyDictionaryToSession('none')).rejects.toThrow('no-transcript');
});
