import { beforeEach, expect, test, vi } from 'vitest';
import {
  type History,
  pushView,
  readStoredHistory,
  replaceView,
  type View,
  viewsEqual,
  writeStoredHistory,
} from './views';

const root: View = { kind: 'folder', id: null, root: true };
const session: View = { kind: 'session', id: 's1' };
const newRecording: View = { kind: 'new-recording' };

beforeEach(() => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
});

test.each<[string, View, View, boolean]>([
  ['another second of the same session', session, { ...session, seekSec: 9 }, true],
  ['another query', { kind: 'search' }, { kind: 'search', initialQuery: 'a' }, true],
  ['another session', session, { kind: 'session', id: 's2' }, false],
  ['the inbox and the root', root, { kind: 'folder', id: null, inbox: true }, false],
  [
    'a flag that is off',
    { kind: 'folder', id: null, inbox: false },
    { kind: 'folder', id: null },
    true,
  ],
])('%s', (_case, a, b, equal) => {
  expect(viewsEqual(a, b)).toBe(equal);
  expect(pushView([a], b)).toHaveLength(equal ? 1 : 2);
});

test.each<[History, History]>([
  [
    [root, session],
    [root, newRecording],
  ],
  [[newRecording, session], [newRecording]],
  [[session], [session, newRecording]],
])('a deleted session gives way to a new recording', (before, after) => {
  expect(replaceView(before, newRecording)).toEqual(after);
});

test('another find in the open session jumps to its second, without a further step back', () => {
  const jump: View = { ...session, seekSec: 9 };
  expect(pushView([root, session], jump)).toEqual([root, jump]);
  expect(pushView([root, jump], session)).toEqual([root, jump]);
});

test('the history comes back for its own space, without what is no view and without a second', () => {
  const unknown = { kind: 'calendar' } as unknown as View;
  writeStoredHistory('business', [root, unknown, { ...session, seekSec: 42 }]);
  expect(readStoredHistory('business')).toEqual([root, session]);
  expect(readStoredHistory('study')).toBeNull();
  writeStoredHistory('business', [unknown]);
  expect(readStoredHistory('business')).toBeNull();
});
