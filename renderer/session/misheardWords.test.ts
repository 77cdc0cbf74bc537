import { expect, test } from 'vitest';
import { countIn, replaceIn, similarWords, tokenize } from './misheardWords';

test('a word is found and replaced whole, in any letter case', () => {
  expect(countIn('The cat, a Cat. In the catalogue: my_cat', 'cat')).toBe(2);
  expect(replaceIn('cat and catalogue, CAT', ['cat'], 'Kat$&')).toBe('Kat$& and catalogue, Kat$&');
  expect(replaceIn('apy Api API', ['APY', 'api'], 'API')).toBe('API Api API');
});

test('words that sound alike are proposed, the likeliest first', () => {
  const counts = tokenize([
    { text: "billettverk billettverke's Billettverket billettverkt billettverkt" },
    { text: 'billettvogner bilettverke BILLETTVERKE don’t' },
  ]);
  expect(similarWords(counts, 'billettverke', 'Billettverket')).toEqual([
    { word: 'billettverkt', count: 2 },
    { word: 'billettverk', count: 1 },
    { word: 'bilettverke', count: 1 },
    { word: "billettverke's", count: 1 },
  ]);
  expect(similarWords(tokenize([{ text: 'ape apex' }]), 'apy', '')).toEqual([
    { word: 'ape', count: 1 },
  ]);
});
