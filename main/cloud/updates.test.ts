import { expect, test } from 'vitest';
import type { UpdaterEvent } from '../../platform';
import type { UpdateState } from '../../shared/records';
import { stateAfter } from './updates';

const idle: UpdateState = { kind: 'idle' };
const available: UpdateState = { kind: 'available', version: '1.4.0' };
const downloading: UpdateState = { kind: 'downloading', version: '1.4.0', percent: 40 };
const ready: UpdateState = { kind: 'ready', version: '1.4.0' };
const failed: UpdateState = { kind: 'error', message: 'offline: no way' };

const offered = (version: string, notes?: string): UpdaterEvent => ({
  kind: 'offered',
  version,
  notes,
});
const progress = (percent: number): UpdaterEvent => ({ kind: 'progress', percent });
const error: UpdaterEvent = { kind: 'error', error: new Error(`offline: ${'x'.repeat(400)}`) };
const reported: UpdateState = { kind: 'error', message: `offline: ${'x'.repeat(291)}` };

test.each<
  [UpdateState['kind'], UpdaterEvent['kind'], UpdateState, UpdaterEvent, UpdateState | null]
>([
  ['idle', 'offered', idle, offered('1.4.0'), available],
  ['idle', 'offered', idle, offered('1.4.0', ' \n'), available],
  [
    'idle',
    'offered',
    idle,
    offered('1.4.0', ` ${'n'.repeat(2500)}`),
    { ...available, notes: 'n'.repeat(2000) },
  ],
  ['downloading', 'offered', downloading, offered('1.4.0'), null],
  [
    'downloading',
    'offered',
    downloading,
    offered('1.5.0'),
    { kind: 'available', version: '1.5.0' },
  ],
  ['ready', 'offered', ready, offered('1.4.0'), null],
  ['ready', 'offered', ready, offered('1.5.0'), { kind: 'available', version: '1.5.0' }],
  ['available', 'none', available, { kind: 'none' }, idle],
  ['error', 'none', failed, { kind: 'none' }, idle],
  ['ready', 'none', ready, { kind: 'none' }, null],
  ['downloading', 'progress', downloading, progress(100.4), { ...downloading, percent: 100 }],
  ['downloading', 'progress', downloading, progress(-3), { ...downloading, percent: 0 }],
  ['available', 'progress', available, progress(50), null],
  ['idle', 'downloaded', idle, { kind: 'downloaded', version: '1.4.0' }, ready],
  ['idle', 'error', idle, error, reported],
  ['downloading', 'error', downloading, error, reported],
  ['available', 'error', available, error, null],
  ['ready', 'error', ready, error, null],
])('%s, then %s', (_before, _what, state, event, next) => {
  expect(stateAfter(event, state)).toEqual(next);
});
