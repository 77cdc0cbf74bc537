import { expect, test } from 'vitest';
import { assessTranscriptHealth } from './transcriptHealth';

const said = (...texts: string[]) =>
  texts.map((text, index) => ({
    id: `u${index}`,
    speakerId: 'spk_self',
    startSec: index,
    endSec: index + 1,
    text,
  }));
const different = (count: number) =>
  Array.from({ length: count }, (_, index) => `this is line ${index}`);
const again = (count: number, text = 'We will see') => Array<string>(count).fill(text);

test.each([
  { what: 'too short to tell', texts: again(19), degraded: false },
  { what: 'stuck', texts: again(20), degraded: true },
  { what: 'stuck for a moment', texts: [...different(24), ...again(6)], degraded: true },
  { what: 'short answers', texts: [...different(24), ...again(6, 'thank you')], degraded: false },
  {
    what: 'stuck now and then',
    texts: [...different(7), ...again(3), ...different(7), ...again(3)],
    degraded: true,
  },
  {
    what: 'said twice',
    texts: [...different(7), ...again(2), ...different(9), ...again(2)],
    degraded: false,
  },
])('a transcript that is $what: $degraded', ({ texts, degraded }) => {
  expect(assessTranscriptHealth(said(...texts)).degraded).toBe(degraded);
});

test('the longest repeated line is told as it stands, the first of two equally long', () => {
  const texts = [...different(14), 'We, will see!', ...again(2), ...again(3, 'And so it goes')];
  expect(assessTranscriptHealth(said(...texts))).toMatchObject({
    longestRepeatRun: 3,
    repeatedText: 'We, will see!',
    repeatedShare: 0.3,
  });
});
