import { expect, test } from 'vitest';
import type { GamificationDelta } from '../../../shared/gamification';
import { celebrate, NOTHING_YET } from './celebrations';

const delta: GamificationDelta = {
  xpGained: 8,
  totalXp: 68,
  level: 2,
  rankKey: 'novice',
  unlockedBadges: [],
  questsCompleted: [],
  streak: { current: 1, longest: 1, changed: false },
  dailyGoalReached: true,
};

test('the level is celebrated first, then the badges, behind what is still open', () => {
  const first = celebrate(NOTHING_YET, { ...delta, unlockedBadges: ['early-bird'] });
  const { queue, goals } = celebrate(first, {
    ...delta,
    leveledUpTo: 2,
    unlockedBadges: ['first-card', 'streak-3'],
  });
  expect(queue).toEqual([
    { kind: 'badge', badgeId: 'early-bird' },
    { kind: 'level', level: 2, rankKey: 'novice' },
    { kind: 'badge', badgeId: 'first-card' },
    { kind: 'badge', badgeId: 'streak-3' },
  ]);
  expect(goals).toBe(0);
});

test('a goal alone has its confetti, and a combo counts from three', () => {
  expect(celebrate(NOTHING_YET, { ...delta, comboLen: 2 })).toEqual({
    feedback: { token: 1, xp: 8, combo: null },
    queue: [],
    goals: 1,
  });
  expect(celebrate(NOTHING_YET, { ...delta, comboLen: 3 }).feedback.combo).toBe(3);
});
