import { expect, test } from 'vitest';
import { normaliseSourceIds, tryParseArray, tryParseObject } from './structuredOutput';

test.each([
  { text: '<think>[9]</think>\n```json\n[{"a": 1,},]\n```', array: [{ a: 1 }] },
  { text: '<THINK>I wonder whether [1, 2]', array: null },
  { text: 'Sure: [1, "]", 2] — all of them.', array: [1, ']', 2] },
  { text: '{"items": [1]}', array: [1] },
  { text: 'Here: {"tasks": ["call"]}', array: ['call'] },
  { text: '```json\n["cut off before the fence ends"]', array: ['cut off before the fence ends'] },
  { text: 'There is nothing to list.', array: null },
])('the array in $text', ({ text, array }) => {
  expect(tryParseArray(text)).toEqual(array);
});

test.each([
  { text: 'So: {"verdict": "a } b"} I think', object: { verdict: 'a } b' } },
  { text: '[{"first": 1}, {"second": 2}]', object: { first: 1 } },
  { text: '[1, 2]', object: null },
])('the object in $text', ({ text, object }) => {
  expect(tryParseObject(text)).toEqual(object);
});

test('cited utterances are those that exist, each once', () => {
  const cited = ['[u1]', ' u1 ', '[[u2]]', 'u9', 3, ''];
  expect(normaliseSourceIds(cited, new Set(['u1', 'u2']))).toEqual(['u1', 'u2']);
  expect(normaliseSourceIds('u1', new Set(['u1']))).toEqual([]);
});
