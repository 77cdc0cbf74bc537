import { expect, test } from 'vitest';
import { codeOf, failure, wordsOf } from './failures';

test.each([
  [failure('no-llm'), 'no-llm', ''],
  [failure('llm-failed', 'openai 500: oops').message, 'llm-failed', 'openai 500: oops'],
  ['ENOSPC: no space left on device, write', 'ENOSPC', 'no space left on device, write'],
  ['the log says no-llm: 503', null, 'the log says no-llm: 503'],
  ['cancelled by nobody', null, 'cancelled by nobody'],
  [null, null, 'null'],
])('%s has the code %s', (error, code, words) => {
  expect([codeOf(error), wordsOf(error)]).toEqual([code, words]);
});
