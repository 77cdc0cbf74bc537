import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { defaultProfile, type GamificationProfile } from '../../shared/gamification';
import { emitEvent } from '../core/ipc';
import { userDataFile } from '../store/foundations';
import {
  applyRemoteProfile,
  awardForStudyEvent,
  getProfile,
  setDailyGoal,
  withDeckAward,
} from './gamification';

vi.mock('../core/ipc', { spy: true });

const good = { kind: 'flashcard', rating: 3 } as const;

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 10), toFake: ['Date'] });
  vi.mocked(emitEvent).mockClear();
  await rm(userDataFile('gamification.json'), { recursive: true, force: true });
});

function stored(): Promise<GamificationProfile> {
  return readFile(userDataFile('gamification.json'), 'utf8').then(JSON.parse);
}

test('awards given at once all count, and the windows hear of each', async () => {
  const deltas = await Promise.all(Array.from({ length: 10 }, () => awardForStudyEvent(good)));
  expect(deltas[0]).toMatchObject({ totalXp: 68, level: 2 });
  expect((await stored()).totalXp).toBe(68 + 9 * 8);
  expect(emitEvent).toHaveBeenCalledTimes(10);
  expect(emitEvent).toHaveBeenLastCalledWith('gamification:event', deltas[9]);
});

test('an award that fails is a line in the log', async () => {
  await mkdir(userDataFile('gamification.json'));
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await withDeckAward({ cardCount: 3 })).toEqual({ cardCount: 3 });
  expect(log).toHaveBeenCalledWith(expect.stringMatching(/^\[gamification\] award failed: /));
  expect(emitEvent).not.toHaveBeenCalled();
});

test('a deck earns by its cards, an empty one nothing', async () => {
  expect(await withDeckAward({ cardCount: 0 })).toEqual({ cardCount: 0 });
  expect(await withDeckAward({ cardCount: 6 })).toMatchObject({
    cardCount: 6,
    gamification: { xpGained: 14 + 20 + 15 },
  });
});

test('a new day has new quests, stored once', async () => {
  await awardForStudyEvent(good);
  vi.setSystemTime(new Date(2026, 0, 2, 8));
  const profile = await getProfile();
  expect(profile).toMatchObject({ totalXp: 68, todayStats: { day: '2026-01-02', xpEarned: 0 } });
  expect(await stored()).toEqual(profile);
  await expect(setDailyGoal(2.5)).rejects.toThrow();
  expect(await setDailyGoal(80)).toEqual({ ...profile, dailyGoal: 80 });
});

test('a profile from before there were weeks is taken over', async () => {
  const { weekStats, ...old } = { ...defaultProfile(), schemaVersion: 1, totalXp: 300 };
  await writeFile(userDataFile('gamification.json'), JSON.stringify(old));
  expect(await getProfile()).toMatchObject({ totalXp: 300, weekStats: { week: '2026-W01' } });
  await awardForStudyEvent(good);
  expect(await stored()).toMatchObject({ schemaVersion: 2, totalXp: 368 });
});

test('an older profile from elsewhere changes nothing', async () => {
  await awardForStudyEvent(good);
  const profile = await getProfile();
  const older = defaultProfile('2025-12-30');
  expect(await applyRemoteProfile(older)).toEqual({ profile, changed: false });
  const richer = { ...older, totalXp: 500 };
  expect(await applyRemoteProfile(richer)).toMatchObject({
    profile: { totalXp: 500, streak: { current: 1 } },
    changed: true,
  });
  // On the other side of midnight a day has begun that isn't today here.
  const tomorrow = { ...defaultProfile('2026-01-02'), totalXp: 600 };
  const streak = { ...profile.streak, lastStudyDay: '2026-01-02' };
  expect(await applyRemoteProfile({ ...tomorrow, streak })).toMatchObject({
    profile: { totalXp: 600, streak, todayStats: profile.todayStats, quests: profile.quests },
  });
});
