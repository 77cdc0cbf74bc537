import { expect, test } from 'vitest';
import type { Utterance } from '../../../shared/sessionFiles';
import { findEcho } from '../sound/echo';
import { findLoops } from './repetitions';

function lines(texts: string[], speakerId = 'spk_self', everySec = 5): Utterance[] {
  return texts.map((text, index) => {
    const startSec = index * everySec;
    return { id: `u${index}`, speakerId, startSec, endSec: startSec + 3, text };
  });
}

test.each([
  {
    what: 'a sentence three times',
    texts: ['a', 'Thanks for that.', 'thanks, for that', 'Thanks for that', 'b'],
    loops: [[1, 4]],
  },
  { what: 'a sentence twice', texts: ['thanks for that', 'thanks for that', 'no'], loops: [] },
  { what: 'five times yes', texts: Array(5).fill('Yes'), loops: [] },
  { what: 'six times yes', texts: Array(6).fill('Yes'), loops: [[0, 6]] },
  { what: 'marks without words', texts: Array(9).fill('…'), loops: [] },
])('$what', ({ texts, loops }) => {
  expect(findLoops(lines(texts)).map(({ first, end }) => [first, end])).toEqual(loops);
});

test('the microphone that hears the loudspeakers is found out', () => {
  const heard = Array.from({ length: 6 }, (_, i) => `point ${i} is the budget for next year`);
  const own = ['I see', 'what about the other offices then', 'well I would say so too'];
  const mic = [...lines(heard), ...lines(own).map((one) => ({ ...one, startSec: 60, endSec: 62 }))];
  const system = lines(
    heard.map((text) => text.replace('next', 'the next')),
    'spk_others',
  );
  expect(findEcho(mic, system)).toEqual({ source: 'mic', crossTrackPairs: 6 });
  expect(findEcho(mic, lines(heard, 'spk_others', 30))).toBeUndefined();
});
