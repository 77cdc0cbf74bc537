import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDelayedSave, type SaveState } from './delayedSave';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the newest text is stored last, however slow an earlier save is, and a failed one is tried again', async () => {
  const stored: string[] = [];
  const states: SaveState[] = [];
  const answers: (() => void)[] = [];
  const text = createDelayedSave(
    async (next) => {
      await new Promise<void>((resolve) => answers.push(resolve));
      if (next === 'refused') throw new Error('disk full');
      stored.push(next);
    },
    (state) => states.push(state),
  );

  text.change('a');
  text.change('ab');
  await vi.advanceTimersByTimeAsync(600);
  text.change('abc');
  const all = text.flush();
  answers.shift()?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(text.unsaved()).toBe('abc');
  answers.shift()?.();
  await all;
  expect(stored).toEqual(['ab', 'abc']);
  expect([text.unsaved(), states.at(-1)]).toEqual([null, 'saved']);

  text.change('refused');
  void text.flush();
  await vi.advanceTimersByTimeAsync(0);
  answers.shift()?.();
  await text.flush();
  expect([text.unsaved(), states.at(-1)]).toEqual(['refused', { error: 'disk full' }]);
  void text.flush();
  await vi.advanceTimersByTimeAsync(0);
  expect(answers).toHaveLength(1);
});
