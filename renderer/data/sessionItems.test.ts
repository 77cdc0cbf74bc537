import { expect, test, vi } from 'vitest';
import type { SessionListItem } from '../../shared/records';
import { createReader } from './reader';
import { withChanged } from './sessionItems';

const item = (id: string, day: number, title = id) =>
  ({ session: { id, title, startedAt: `2025-06-0${day}T09:30:00Z` } }) as SessionListItem;

test('a changed session takes its place in the list, a new one finds its own', () => {
  const list = withChanged(
    [item('c', 5), item('b', 3), item('a', 1)],
    [item('b', 3, 'renamed'), item('new', 4)],
  );
  expect(list.map(({ session }) => session.title)).toEqual(['c', 'new', 'renamed', 'a']);
});

test('changes during a read make one more read, and the newest answer stays', async () => {
  const answers: ((answer: string) => void)[] = [];
  const shown: string[] = [];
  const reader = createReader(
    () => new Promise<string>((answer) => answers.push(answer)),
    (answer) => shown.push(answer),
  );
  const done = reader.read();
  void reader.read();
  void reader.read();
  answers[0]?.('old');
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]?.('new');
  await done;
  expect(shown).toEqual(['old', 'new']);
  expect(answers).toHaveLength(2);
});
