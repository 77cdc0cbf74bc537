import { expect, test } from 'vitest';
import { shouldRetryOnCpu } from './gpuFallback';

test.each([
  { ended: 'by a crash', code: null, signal: 'SIGSEGV', again: true },
  { ended: 'by a crash on Windows', code: 0xc0000005, signal: null, again: true },
  { ended: 'with an error', code: 1, signal: null, again: false },
  { ended: 'by request', code: null, signal: 'SIGTERM', again: false },
])('a run that ended $ended', ({ code, signal, again }) => {
  expect(shouldRetryOnCpu(code, signal)).toBe(again);
});
