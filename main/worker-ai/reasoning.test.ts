import { expect, test } from 'vitest';
import { answerWithoutReasoning } from './reasoning';

test.each([
  { said: '<think>Hm, [1]\n</think>\n\n## Notes', heard: '## Notes' },
  { said: 'Let me see.\n</think>\n\n## Notes', heard: '## Notes', restarts: 1 },
  {
    said: '<THINK>a <think> b</think> c</think>One<thinking>?</thinking> two',
    heard: 'One two',
    restarts: 1,
  },
  { said: 'The start.<think>And then it was cut', heard: 'The start.' },
  {
    said: 'Models write `<think>` first, if x < 3.',
    heard: 'Models write `<think>` first, if x < 3.',
  },
])('of $said only the answer is heard, however it is cut up', ({ said, heard, restarts = 0 }) => {
  for (const size of [1, 4, 1000]) {
    let text = '';
    let restarted = 0;
    const answer = answerWithoutReasoning((delta, restart) => {
      text = (restart ? '' : text) + delta;
      if (restart) restarted++;
    });
    for (let at = 0; at < said.length; at += size) answer.add(said.slice(at, at + size));
    expect(answer.end()).toBe(heard);
    expect(text).toBe(heard);
    expect(restarted).toBeLessThanOrEqual(restarts);
  }
});
