import { expect, test } from 'vitest';
import { wordAround } from './wordAtPoint';
import { workItemStartSec } from './workItemStartSec';

const transcript = {
  utterances: [
    { startSec: 30, text: 'The budget is planning' },
    { startSec: 42, text: 'A budget report, please' },
    { startSec: 50, text: 'the budget report again' },
  ].map((one, index) => ({ ...one, id: `u${index}`, speakerId: 'spk_self', endSec: 60 })),
};

test.each([
  { what: 'the first source that exists', sources: ['u9', 'u1'], texts: ['planning'], sec: 42 },
  {
    what: 'most of its words, the earlier of two',
    sources: [],
    texts: ['Send budget-report'],
    sec: 42,
  },
  { what: 'part of a word', sources: [], texts: ['Do it now', 'plan this'], sec: 30 },
  { what: 'nothing but short words', sources: [], texts: ['Do it now'], sec: undefined },
])('an item is placed by $what', ({ sources, texts, sec }) => {
  expect(workItemStartSec(transcript, sources, texts)).toBe(sec);
});

test.each([
  ["we don't know", 5, "don't"],
  ['an e-mail.', 9, 'e-mail'],
  ['a, b', 2, ''],
])('the word in "%s" at %i is "%s"', (text, offset, word) => {
  expect(wordAround(text, offset)).toBe(word);
});
