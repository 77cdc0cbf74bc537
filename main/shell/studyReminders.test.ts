import { rm } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import { patchSettings } from '../core/settings';
import { userDataFile } from '../store/foundations';
import { writeSession } from '../store/testSessions';
import { awardForStudyEvent } from '../study/gamification';
import { gradeStudyItem } from '../study/reviewState';
import { artifact } from '../study/testArtifacts';
import { initMainI18n } from './i18n';
import { maybeNotify } from './studyReminders';

const show = vi.spyOn(platform.notifications, 'show').mockReturnValue();
vi.spyOn(platform.notifications, 'isSupported').mockReturnValue(true);
const good = { kind: 'flashcard', rating: 3 } as const;

beforeEach(async () => {
  await initMainI18n('en');
  await rm(userDataFile(), { recursive: true, force: true });
  await writeSession(
    'lecture',
    { space: 'study' },
    { 'flashcards.json': artifact('lecture', 'flashcards', [{ front: 'c' }]) },
  );
  show.mockClear();
});

/** What the user is told at each of these times. */
async function told(...times: Date[]): Promise<string[]> {
  for (const now of times) {
    vi.useFakeTimers({ now, toFake: ['Date'] });
    await maybeNotify();
  }
  return show.mock.calls.map(([{ body }]) => body);
}

test('a streak at risk is told once a day, from the chosen hour on', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 12), toFake: ['Date'] });
  await awardForStudyEvent(good);
  const evening = (day: number, hour: number) => new Date(2026, 2, day, hour, 30);
  expect(await told(evening(2, 20), evening(3, 18))).toEqual([]);
  expect(await told(evening(3, 19), evening(3, 20))).toEqual([
    "Don't lose your 1-day streak — a few cards keeps it alive.",
  ]);
});

test('due cards are told when they fall due, unless reminders are off', async () => {
  vi.useFakeTimers({ now: new Date(2026, 3, 2, 19, 55), toFake: ['Date'] });
  await gradeStudyItem('lecture', 'primary/flashcards/a0', 1);
  expect(await told(new Date(2026, 3, 2, 20))).toEqual([]);
  await patchSettings({ studyReminders: { enabled: false, hour: 0 } });
  expect(await told(new Date(2026, 3, 2, 21))).toEqual([]);
  await patchSettings({ studyReminders: { enabled: true, hour: 21 } });
  expect(await told(new Date(2026, 3, 2, 21))).toHaveLength(1);

  // A click leads to the window the user knows, not to the hidden one that records.
  const window = (query: object) => ({ query, show: vi.fn(), focus: vi.fn(), send: vi.fn() });
  const [hidden, main] = [window({ capture: '1' }), { ...window({}), isMinimized: () => false }];
  vi.spyOn(platform.windows, 'all').mockReturnValue([hidden, main] as never[]);
  show.mock.lastCall![1]!();
  expect(hidden.show).not.toHaveBeenCalled();
  expect(main.show).toHaveBeenCalled();
  expect(main.send).toHaveBeenCalledWith(expect.stringContaining('study:openHome'), {});
});
