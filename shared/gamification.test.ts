import { expect, test } from 'vitest';
import {
  applyStreak,
  computeXpDelta,
  dayDiff,
  defaultProfile,
  GamificationDelta,
  GamificationProfile,
  isoWeekKey,
  levelForXp,
  levelProgress,
  mergeGamificationProfiles,
  newlyEarnedBadges,
  pickDailyQuests,
  rankForLevel,
  rolloverProfile,
  type StreakState,
  type StudyEvent,
  type StudySignals,
  signalsFor,
  streakView,
  totalXpForLevel,
} from './gamification';

test.each([
  ['2026-01-01', ['study-today', 'perfect-1', 'review-15']],
  ['2026-06-15', ['perfect-1', 'combo-3', 'quiz-1']],
  ['2026-12-21', ['earn-50', 'perfect-1', 'easy-5']],
])('everyone gets the same quests on %s', (day, ids) => {
  expect(pickDailyQuests(day).map((quest) => quest.id)).toEqual(ids);
});

test('the first rating of a new profile', () => {
  const now = new Date(2026, 0, 1, 10);
  const event = { kind: 'flashcard', rating: 3 } as const;
  const { profile, delta } = computeXpDelta(event, defaultProfile('2026-01-01'), now);
  expect(delta).toEqual({
    xpGained: 68,
    totalXp: 68,
    level: 2,
    leveledUpTo: 2,
    rankKey: 'novice',
    unlockedBadges: ['first-card'],
    questsCompleted: ['study-today'],
    streak: { current: 1, longest: 1, changed: true },
    dailyGoalReached: true,
  });
  expect(GamificationDelta.parse(delta)).toEqual(delta);
  expect(GamificationProfile.parse(profile)).toEqual(profile);
  expect(profile).toMatchObject({
    totalXp: 68,
    goalDaysHit: 1,
    badges: { 'first-card': now.toISOString() },
    todayStats: { xpEarned: 68, cardsReviewed: 1 },
    weekStats: { week: '2026-W01', xpEarned: 68 },
  });
  expect(profile.quests.items.find((quest) => quest.id === 'review-15')?.progress).toBe(1);

  const second = computeXpDelta(event, profile, now);
  expect(second.delta).toMatchObject({
    xpGained: 8,
    streak: { changed: false },
    dailyGoalReached: false,
  });
  expect(second.delta).not.toHaveProperty('leveledUpTo');
});

test.each<[StudyEvent, Partial<StudySignals>]>([
  [{ kind: 'deck', cardCount: 6 }, { baseXp: 14 }],
  [{ kind: 'deck', cardCount: 35 }, { baseXp: 28 }],
  [
    {
      kind: 'quiz',
      correct: 3,
      total: 5,
      verdicts: ['correct', 'correct', 'correct', 'wrong', 'partial'],
    },
    { baseXp: 54, perfect: 0, comboLen: 3 },
  ],
  [
    { kind: 'folderQuiz', correct: 5, total: 5, verdicts: Array(5).fill('correct') },
    { baseXp: 96, perfect: 1, comboLen: 5 },
  ],
])('%j counts as %j', (event, signals) => {
  expect(signalsFor(event)).toMatchObject(signals);
});

const streak = (change: Partial<StreakState>): StreakState => ({
  current: 5,
  longest: 9,
  lastStudyDay: '2026-03-02',
  freezes: 0,
  ...change,
});

test.each([
  { given: 'the same day', change: {}, today: '2026-03-02', current: 5, freezes: 0 },
  { given: 'the next day', change: {}, today: '2026-03-03', current: 6, freezes: 0 },
  { given: 'a day missed', change: {}, today: '2026-03-04', current: 1, freezes: 0 },
  { given: 'a freeze', change: { freezes: 1 }, today: '2026-03-04', current: 6, freezes: 0 },
  { given: 'two days missed', change: { freezes: 2 }, today: '2026-03-05', current: 1, freezes: 2 },
  { given: 'day 7', change: { current: 6 }, today: '2026-03-03', current: 7, freezes: 1 },
  {
    given: 'day 7 with all freezes',
    change: { current: 6, freezes: 2 },
    today: '2026-03-03',
    current: 7,
    freezes: 2,
  },
  {
    given: 'day 7 by a freeze, which comes back',
    change: { current: 6, freezes: 2 },
    today: '2026-03-04',
    current: 7,
    freezes: 2,
  },
  { given: 'a clock set back', change: {}, today: '2026-03-01', current: 5, freezes: 0 },
])('the streak after $given', ({ change, today, current, freezes }) => {
  expect(applyStreak(streak(change), today)).toMatchObject({ current, freezes, longest: 9 });
});

test.each([
  { change: {}, today: '2026-03-02', view: [true, false, 5] },
  { change: {}, today: '2026-03-01', view: [true, false, 5] },
  { change: {}, today: '2026-03-03', view: [false, true, 5] },
  { change: {}, today: '2026-03-04', view: [false, false, 0] },
  { change: { freezes: 1 }, today: '2026-03-04', view: [false, true, 5] },
  { change: { current: 0 }, today: '2026-03-02', view: [false, false, 0] },
])('a streak with $change shows as $view on $today', ({ change, today, view }) => {
  expect(Object.values(streakView(streak(change), today))).toEqual(view);
});

test('levels turn exactly at their thresholds', () => {
  for (let level = 2; level <= 99; level++) {
    const threshold = totalXpForLevel(level);
    expect([levelForXp(threshold - 1), levelForXp(threshold)]).toEqual([level - 1, level]);
  }
  expect([levelForXp(-10), levelForXp(10_000_000)]).toEqual([1, 99]);
  expect([0, 4, 5, 79, 80].map(rankForLevel)).toEqual([
    'novice',
    'novice',
    'apprentice',
    'master',
    'luminary',
  ]);
  expect(levelProgress(60)).toMatchObject({ level: 2, xpIntoLevel: 10, xpForNextLevel: 100 });
  expect(levelProgress(300_000)).toMatchObject({ level: 99, xpForNextLevel: 4950 });
});

test('an owned badge is not earned again', () => {
  const context = {
    lifetimeCards: 1,
    lifetimeQuizzes: 0,
    streakCurrent: 1,
    level: 1,
    goalDaysHit: 0,
    didPerfectQuiz: false,
    comboLen: 0,
    hour: 23,
  };
  expect(newlyEarnedBadges(context, {})).toEqual(['first-card', 'night-owl']);
  expect(newlyEarnedBadges({ ...context, hour: 7 }, { 'first-card': 'x' })).toEqual([]);
});

test('days and weeks are those of the calendar', () => {
  // The clocks change on the 29th.
  expect(dayDiff('2026-03-28', '2026-03-30')).toBe(2);
  expect(dayDiff('2026-03-30', '2026-03-28')).toBe(-2);
  expect(isoWeekKey(new Date(2021, 0, 3, 23))).toBe('2020-W53');
  expect(isoWeekKey(new Date(2026, 0, 1))).toBe('2026-W01');
  expect(isoWeekKey(new Date(2024, 11, 30))).toBe('2025-W01');
});

test('a new day starts the counters anew and keeps what was earned', () => {
  const profile = { ...defaultProfile('2026-03-02'), totalXp: 300 };
  const { week } = profile.weekStats;
  expect(rolloverProfile(profile, '2026-03-02', week)).toBe(profile);
  const next = rolloverProfile(profile, '2026-03-03', week);
  expect(next).toMatchObject({
    totalXp: 300,
    quests: { day: '2026-03-03' },
    todayStats: { day: '2026-03-03' },
  });
  expect(next.weekStats).toBe(profile.weekStats);
});

test('two copies merge into the fresher one without losing what either earned', () => {
  const here = {
    ...defaultProfile('2026-03-02'),
    totalXp: 900,
    streak: streak({}),
    badges: { x: '2026-01-02' },
    weekStats: { week: '2026-W10', xpEarned: 70 },
  };
  const phone = {
    ...defaultProfile('2026-03-03'),
    totalXp: 400,
    streak: streak({ current: 6, longest: 6, lastStudyDay: '2026-03-03' }),
    badges: { x: '2026-01-01', y: '2026-01-05' },
    weekStats: { week: '2026-W10', xpEarned: 40 },
  };
  for (const merged of [
    mergeGamificationProfiles(here, phone),
    mergeGamificationProfiles(phone, here),
  ]) {
    expect(merged).toMatchObject({
      totalXp: 900,
      streak: { current: 6, longest: 9, lastStudyDay: '2026-03-03' },
      badges: { x: '2026-01-01', y: '2026-01-05' },
      weekStats: { xpEarned: 70 },
      quests: { day: '2026-03-03' },
    });
  }
});

test('an older state of the same day takes nothing back', () => {
  const older = defaultProfile('2026-03-02');
  const newer = { ...older, todayStats: { ...older.todayStats, xpEarned: 30, goalAwarded: true } };
  expect(mergeGamificationProfiles(newer, older)).toEqual(newer);
  expect(mergeGamificationProfiles(older, newer)).toEqual(newer);
});
