import { expect, test } from 'vitest';
import { formatPipelineError } from './pipelineErrors';

test.each([
  ['EMPTY_TRANSCRIPT', 'nothing said'],
  ["Error invoking remote method 'summary:generate': Error: connect ECONNREFUSED", 'no way there'],
  ["Error invoking remote method 'summary:generate': Error: model not found", 'model not found'],
  [
    'ollama not reachable: remote endpoint unreachable — start it',
    'remote endpoint unreachable — start it',
  ],
  [null, ''],
])('%s reads "%s"', (error, text) => {
  expect(
    formatPipelineError(error, { emptyTranscript: 'nothing said', network: 'no way there' }),
  ).toBe(text);
});
