import { z } from 'zod';

/**
 * The rules by which studying earns XP, levels, badges and a streak. The main process scores with
 * them and the windows show by them. Days are local days ("2026-01-01"), weeks ISO weeks ("2026-W01").
 */

export const GAMIFICATION_SCHEMA_VERSION = 2;
export const GAMIFICATION_FILENAME = 'gamification.json';

// ---- The profile

const Count = z.int().nonnegative();

export const StreakState = z.object({
  current: Count,
  longest: Count,
  lastStudyDay: z.string().nullable(),
  // Each bridges one missed day.
  freezes: Count,
});
export type StreakState = z.infer<typeof StreakState>;

export const QuestItem = z.object({
  id: z.string(),
  metric: z.string(),
  target: z.int().positive(),
  progress: Count,
  xpReward: Count,
  completedAt: z.string().nullable(),
});
export type QuestItem = z.infer<typeof QuestItem>;

export const DailyQuests = z.object({ day: z.string(), items: z.array(QuestItem) });
export type DailyQuests = z.infer<typeof DailyQuests>;

export const TodayStats = z.object({
  day: z.string(),
  xpEarned: Count,
  cardsReviewed: Count,
  quizzesCompleted: Count,
  perfectQuizzes: Count,
  easyRatings: Count,
  firstOfDayAwarded: z.boolean(),
  goalAwarded: z.boolean(),
});
export type TodayStats = z.infer<typeof TodayStats>;

export const WeekStats = z.object({ week: z.string(), xpEarned: Count });
export type WeekStats = z.infer<typeof WeekStats>;

export const Lifetime = z.object({ cardsReviewed: Count, quizzesCompleted: Count });
export type Lifetime = z.infer<typeof Lifetime>;

export const GamificationProfile = z.object({
  schemaVersion: z.literal(GAMIFICATION_SCHEMA_VERSION),
  totalXp: Count,
  streak: StreakState,
  // When each badge was unlocked, by its id.
  badges: z.record(z.string(), z.string()),
  dailyGoal: z.int().positive(),
  quests: DailyQuests,
  todayStats: TodayStats,
  weekStats: WeekStats,
  lifetime: Lifetime,
  goalDaysHit: Count,
});
export type GamificationProfile = z.infer<typeof GamificationProfile>;

/** What one study event brought. */
export const GamificationDelta = z.object({
  xpGained: z.int(),
  totalXp: Count,
  level: z.int().positive(),
  leveledUpTo: z.int().positive().optional(),
  rankKey: z.string(),
  unlockedBadges: z.array(z.string()),
  questsCompleted: z.array(z.string()),
  // Only for quizzes.
  comboLen: Count.optional(),
  streak: z.object({ current: Count, longest: Count, changed: z.boolean() }),
  dailyGoalReached: z.boolean(),
});
export type GamificationDelta = z.infer<typeof GamificationDelta>;

export const DEFAULT_DAILY_GOAL = 50;

export function defaultProfile(today = localDayKey()): GamificationProfile {
  return {
    schemaVersion: GAMIFICATION_SCHEMA_VERSION,
    totalXp: 0,
    streak: { current: 0, longest: 0, lastStudyDay: null, freezes: 0 },
    badges: {},
    dailyGoal: DEFAULT_DAILY_GOAL,
    quests: seedQuests(today),
    todayStats: emptyTodayStats(today),
    weekStats: emptyWeekStats(),
    lifetime: { cardsReviewed: 0, quizzesCompleted: 0 },
    goalDaysHit: 0,
  };
}

export function emptyTodayStats(day: string): TodayStats {
  return {
    day,
    xpEarned: 0,
    cardsReviewed: 0,
    quizzesCompleted: 0,
    perfectQuizzes: 0,
    easyRatings: 0,
    firstOfDayAwarded: false,
    goalAwarded: false,
  };
}

export function emptyWeekStats(week = isoWeekKey()): WeekStats {
  return { week, xpEarned: 0 };
}

/** Starts the day's quests and the counters of day and week anew; the same profile when none is stale. */
export function rolloverProfile(
  profile: GamificationProfile,
  today: string,
  week: string,
): GamificationProfile {
  const { todayStats, quests, weekStats } = profile;
  if (todayStats.day === today && quests.day === today && weekStats.week === week) return profile;
  return {
    ...profile,
    todayStats: todayStats.day === today ? todayStats : emptyTodayStats(today),
    quests: quests.day === today ? quests : seedQuests(today),
    weekStats: weekStats.week === week ? weekStats : emptyWeekStats(week),
  };
}

// ---- Days and weeks

export function localDayKey(date = new Date()): string {
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-');
}

/** Whole days from one day to another, negative when `to` is earlier. */
export function dayDiff(from: string, to: string): number {
  // Rounded, since a day on which the clocks change has 23 or 25 hours.
  return Math.round((localMidnight(to).getTime() - localMidnight(from).getTime()) / DAY_MS);
}

/** A week belongs to the year that its Thursday lies in. */
export function isoWeekKey(date = new Date()): string {
  const thursday = thursdayOfWeek(date);
  const year = thursday.getFullYear();
  const firstThursday = thursdayOfWeek(new Date(year, 0, 4));
  const week = 1 + Math.round((thursday.getTime() - firstThursday.getTime()) / (7 * DAY_MS));
  return `${year}-W${twoDigits(week)}`;
}

const DAY_MS = 86_400_000;

function thursdayOfWeek(date: Date): Date {
  const daysSinceMonday = (date.getDay() + 6) % 7;
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - daysSinceMonday + 3);
}

function localMidnight(day: string): Date {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  return new Date(year, month - 1, date);
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}

// ---- Levels and ranks

export const MAX_LEVEL = 99;

export const RANKS = [
  { min: 1, key: 'novice' },
  { min: 5, key: 'apprentice' },
  { min: 10, key: 'scholar' },
  { min: 20, key: 'adept' },
  { min: 35, key: 'sage' },
  { min: 55, key: 'master' },
  { min: 80, key: 'luminary' },
] as const;
export type RankKey = (typeof RANKS)[number]['key'];

export interface LevelProgress {
  level: number;
  rankKey: RankKey;
  xpIntoLevel: number;
  xpForNextLevel: number;
  totalXp: number;
}

/** On the highest level, `xpIntoLevel` keeps growing past `xpForNextLevel`. */
export function levelProgress(totalXp: number): LevelProgress {
  const level = levelForXp(totalXp);
  const start = totalXpForLevel(level);
  return {
    level,
    rankKey: rankForLevel(level),
    xpIntoLevel: totalXp - start,
    xpForNextLevel: Math.max(1, totalXpForLevel(level + 1) - start),
    totalXp,
  };
}

/** Each level takes 50 XP more than the one before. */
export function totalXpForLevel(level: number): number {
  return level <= 1 ? 0 : 25 * (level - 1) * level;
}

/** The inverse of `totalXpForLevel`, exact at each threshold. */
export function levelForXp(totalXp: number): number {
  const above = Math.floor((-1 + Math.sqrt(1 + Math.max(0, totalXp) / 6.25)) / 2);
  return Math.min(MAX_LEVEL, above + 1);
}

export function rankForLevel(level: number): RankKey {
  return RANKS.findLast((rank) => rank.min <= level)?.key ?? 'novice';
}

// ---- Badges

export const TIER_XP = { bronze: 25, silver: 50, gold: 100 } as const;
export type BadgeTier = keyof typeof TIER_XP;

/** The state right after a study event, before the XP of its badges. */
export interface BadgeContext {
  lifetimeCards: number;
  lifetimeQuizzes: number;
  streakCurrent: number;
  level: number;
  /** Counted before the event. */
  goalDaysHit: number;
  didPerfectQuiz: boolean;
  /** 0 when the event is no quiz. */
  comboLen: number;
  /** The local hour of the event. */
  hour: number;
}

export interface Badge {
  id: string;
  tier: BadgeTier;
  earned: (context: BadgeContext) => boolean;
}

/** In the order in which they are shown and unlocked. */
export const BADGES: readonly Badge[] = [
  { id: 'first-card', tier: 'bronze', earned: (c) => c.lifetimeCards >= 1 },
  { id: 'first-quiz', tier: 'bronze', earned: (c) => c.lifetimeQuizzes >= 1 },
  { id: 'streak-3', tier: 'bronze', earned: (c) => c.streakCurrent >= 3 },
  { id: 'early-bird', tier: 'bronze', earned: (c) => c.hour < 7 },
  { id: 'night-owl', tier: 'bronze', earned: (c) => c.hour >= 23 },
  { id: 'perfect-quiz', tier: 'silver', earned: (c) => c.didPerfectQuiz },
  { id: 'streak-7', tier: 'silver', earned: (c) => c.streakCurrent >= 7 },
  { id: 'cards-100', tier: 'silver', earned: (c) => c.lifetimeCards >= 100 },
  { id: 'level-10', tier: 'silver', earned: (c) => c.level >= 10 },
  { id: 'goal-week', tier: 'silver', earned: (c) => c.goalDaysHit >= 7 },
  { id: 'combo-master', tier: 'silver', earned: (c) => c.comboLen >= 5 },
  { id: 'streak-30', tier: 'gold', earned: (c) => c.streakCurrent >= 30 },
  { id: 'cards-1000', tier: 'gold', earned: (c) => c.lifetimeCards >= 1000 },
  { id: 'level-25', tier: 'gold', earned: (c) => c.level >= 25 },
];
export const BADGE_IDS: readonly string[] = BADGES.map((badge) => badge.id);
export const BADGE_BY_ID: ReadonlyMap<string, Badge> = new Map(BADGES.map((b) => [b.id, b]));

export function badgeTier(id: string): BadgeTier {
  return BADGE_BY_ID.get(id)?.tier ?? 'bronze';
}

/** 0 for an id that is no badge. */
export function badgeXp(id: string): number {
  const badge = BADGE_BY_ID.get(id);
  return badge ? TIER_XP[badge.tier] : 0;
}

export function newlyEarnedBadges(
  context: BadgeContext,
  owned: Readonly<Record<string, string>>,
): string[] {
  return BADGES.filter((badge) => !(badge.id in owned) && badge.earned(context)).map((b) => b.id);
}

// ---- The streak

export const FREEZE_CAP = 2;
/** A freeze is earned each time the streak reaches a multiple of this many days. */
export const FREEZE_EVERY = 7;

export interface StreakView {
  studiedToday: boolean;
  /** Studying today saves it. */
  atRisk: boolean;
  displayCurrent: number;
}

/** The streak as it stands today. The stored one is only reset by the next study event. */
export function streakView(streak: StreakState, today: string): StreakView {
  const { current, lastStudyDay, freezes } = streak;
  if (lastStudyDay === null || current <= 0) {
    return { studiedToday: false, atRisk: false, displayCurrent: 0 };
  }
  const gap = dayDiff(lastStudyDay, today);
  // Below 0 when the clock was set back.
  if (gap <= 0) return { studiedToday: true, atRisk: false, displayCurrent: current };
  const alive = continues(gap, freezes);
  return { studiedToday: false, atRisk: alive, displayCurrent: alive ? current : 0 };
}

export function applyStreak(
  streak: StreakState,
  today: string,
): StreakState & { changed: boolean } {
  const { lastStudyDay } = streak;
  const gap = lastStudyDay === null ? Infinity : dayDiff(lastStudyDay, today);
  if (gap <= 0) return { ...streak, changed: false };

  const current = continues(gap, streak.freezes) ? streak.current + 1 : 1;
  const left = gap === 2 && streak.freezes > 0 ? streak.freezes - 1 : streak.freezes;
  const earnsFreeze = current % FREEZE_EVERY === 0 && left < FREEZE_CAP;
  return {
    current,
    longest: Math.max(streak.longest, current),
    lastStudyDay: today,
    freezes: earnsFreeze ? left + 1 : left,
    changed: true,
  };
}

/** A freeze bridges one missed day; several don't add up to a longer gap. */
function continues(gap: number, freezes: number): boolean {
  return gap === 1 || (gap === 2 && freezes > 0);
}

// ---- Daily quests

export const DAILY_QUEST_COUNT = 3;

export interface QuestTemplate {
  id: string;
  metric: 'cards' | 'quiz' | 'perfect' | 'easy' | 'combo' | 'xp' | 'study';
  target: number;
  xpReward: number;
}

export const QUEST_POOL: readonly QuestTemplate[] = [
  { id: 'review-15', metric: 'cards', target: 15, xpReward: 30 },
  { id: 'quiz-1', metric: 'quiz', target: 1, xpReward: 25 },
  { id: 'perfect-1', metric: 'perfect', target: 1, xpReward: 40 },
  { id: 'easy-5', metric: 'easy', target: 5, xpReward: 20 },
  { id: 'combo-3', metric: 'combo', target: 3, xpReward: 25 },
  { id: 'earn-50', metric: 'xp', target: 50, xpReward: 20 },
  { id: 'study-today', metric: 'study', target: 1, xpReward: 15 },
];

export function seedQuests(day: string): DailyQuests {
  const items = pickDailyQuests(day).map((quest) => ({ ...quest, progress: 0, completedAt: null }));
  return { day, items };
}

/** Everyone gets the same quests on the same day, the phone companion included. */
export function pickDailyQuests(day: string): QuestTemplate[] {
  const random = mulberry32(hashString(day));
  const pool = [...QUEST_POOL];
  for (let i = pool.length - 1; i > 0; i--) {
    const j = Math.floor(random() * (i + 1));
    [pool[i], pool[j]] = [pool[j]!, pool[i]!];
  }
  return pool.slice(0, DAILY_QUEST_COUNT);
}

/** 32-bit FNV-1a over the UTF-16 code units. */
export function hashString(text: string): number {
  let hash = 2166136261;
  for (let i = 0; i < text.length; i++) {
    hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  }
  return hash >>> 0;
}

export function mulberry32(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t = (t + Math.imul(t ^ (t >>> 7), t | 61)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** `xpToday` is what the day has earned so far, the rewards of these quests not included. */
export function advanceQuests(
  items: QuestItem[],
  signals: StudySignals,
  xpToday: number,
  nowIso: string,
): { items: QuestItem[]; completed: string[] } {
  const completed: string[] = [];
  const advanced = items.map((item) => {
    if (item.completedAt !== null) return item;
    const progress = Math.min(item.target, questProgress(item, signals, xpToday));
    if (progress < item.target) return { ...item, progress };
    completed.push(item.id);
    return { ...item, progress, completedAt: nowIso };
  });
  return { items: advanced, completed };
}

function questProgress(item: QuestItem, signals: StudySignals, xpToday: number): number {
  switch (item.metric) {
    case 'cards':
      return item.progress + signals.cards;
    case 'quiz':
      return item.progress + signals.quizzes;
    case 'perfect':
      return item.progress + signals.perfect;
    case 'easy':
      return item.progress + signals.easy;
    case 'combo':
      return Math.max(item.progress, signals.combo);
    case 'xp':
      return xpToday;
    case 'study':
      return Math.max(item.progress, 1);
    default:
      return item.progress;
  }
}

// ---- Study events

export const FLASHCARD_XP = { 1: 2, 2: 5, 3: 8, 4: 10 } as const;
/** `cap` is the number of cards counted at most. */
export const DECK_XP = { base: 8, perCard: 1, cap: 20 } as const;
export const QUIZ_XP = {
  correct: 10,
  partial: 5,
  wrong: 2,
  completion: 15,
  perfectBonus: 25,
  /** For each correct answer in a run beyond the second. */
  comboPerLink: 2,
  /** Once a day, for the first study event of any kind. */
  firstOfDay: 20,
} as const;

export type Verdict = 'correct' | 'partial' | 'wrong';

export type StudyEvent =
  /** 4 is "easy". */
  | { kind: 'flashcard'; rating: 1 | 2 | 3 | 4 }
  | { kind: 'deck'; cardCount: number }
  | { kind: 'quiz' | 'folderQuiz'; correct: number; total: number; verdicts: Verdict[] };

export interface StudySignals {
  baseXp: number;
  cards: number;
  quizzes: number;
  perfect: number;
  easy: number;
  combo: number;
  comboLen?: number;
}

export function signalsFor(event: StudyEvent): StudySignals {
  const none = { cards: 0, quizzes: 0, perfect: 0, easy: 0, combo: 0 };
  if (event.kind === 'deck') {
    const baseXp = DECK_XP.base + DECK_XP.perCard * Math.min(event.cardCount, DECK_XP.cap);
    return { ...none, baseXp };
  }
  if (event.kind === 'flashcard') {
    const easy = event.rating === 4 ? 1 : 0;
    return { ...none, baseXp: FLASHCARD_XP[event.rating], cards: 1, easy };
  }
  const combo = longestCorrectChain(event.verdicts);
  const isPerfect = event.total > 0 && event.correct === event.total;
  const baseXp =
    QUIZ_XP.completion +
    event.verdicts.reduce((xp, verdict) => xp + QUIZ_XP[verdict], 0) +
    (isPerfect ? QUIZ_XP.perfectBonus : 0) +
    QUIZ_XP.comboPerLink * Math.max(0, combo - 2);
  return { ...none, baseXp, quizzes: 1, perfect: isPerfect ? 1 : 0, combo, comboLen: combo };
}

export function longestCorrectChain(verdicts: readonly Verdict[]): number {
  let longest = 0;
  let run = 0;
  for (const verdict of verdicts) {
    run = verdict === 'correct' ? run + 1 : 0;
    longest = Math.max(longest, run);
  }
  return longest;
}

/**
 * Scores one study event. The order matters: quests see the day's XP before their own rewards, and
 * badges see the level before their own XP and the goal days before this event.
 */
export function computeXpDelta(
  event: StudyEvent,
  profile: GamificationProfile,
  now: Date,
): { profile: GamificationProfile; delta: GamificationDelta } {
  const today = localDayKey(now);
  const nowIso = now.toISOString();
  const before = rolloverProfile(profile, today, isoWeekKey(now));
  const stats = before.todayStats;
  const signals = signalsFor(event);
  const { changed, ...streak } = applyStreak(before.streak, today);

  const eventXp = signals.baseXp + (stats.firstOfDayAwarded ? 0 : QUIZ_XP.firstOfDay);
  const quests = advanceQuests(before.quests.items, signals, stats.xpEarned + eventXp, nowIso);
  const questXp = quests.items
    .filter((item) => quests.completed.includes(item.id))
    .reduce((xp, item) => xp + item.xpReward, 0);

  const lifetime = {
    cardsReviewed: before.lifetime.cardsReviewed + signals.cards,
    quizzesCompleted: before.lifetime.quizzesCompleted + signals.quizzes,
  };
  const unlockedBadges = newlyEarnedBadges(
    {
      lifetimeCards: lifetime.cardsReviewed,
      lifetimeQuizzes: lifetime.quizzesCompleted,
      streakCurrent: streak.current,
      level: levelForXp(before.totalXp + eventXp + questXp),
      goalDaysHit: before.goalDaysHit,
      didPerfectQuiz: signals.perfect > 0,
      comboLen: signals.combo,
      hour: now.getHours(),
    },
    before.badges,
  );
  const xpGained = unlockedBadges.reduce((xp, id) => xp + badgeXp(id), eventXp + questXp);

  const xpToday = stats.xpEarned + xpGained;
  const dailyGoalReached = !stats.goalAwarded && xpToday >= before.dailyGoal;
  const { level, rankKey, totalXp } = levelProgress(before.totalXp + xpGained);
  return {
    profile: {
      ...before,
      totalXp,
      streak,
      badges: {
        ...before.badges,
        ...Object.fromEntries(unlockedBadges.map((id) => [id, nowIso])),
      },
      quests: { day: today, items: quests.items },
      todayStats: {
        day: today,
        xpEarned: xpToday,
        cardsReviewed: stats.cardsReviewed + signals.cards,
        quizzesCompleted: stats.quizzesCompleted + signals.quizzes,
        perfectQuizzes: stats.perfectQuizzes + signals.perfect,
        easyRatings: stats.easyRatings + signals.easy,
        firstOfDayAwarded: true,
        goalAwarded: stats.goalAwarded || dailyGoalReached,
      },
      weekStats: { ...before.weekStats, xpEarned: before.weekStats.xpEarned + xpGained },
      lifetime,
      goalDaysHit: before.goalDaysHit + (dailyGoalReached ? 1 : 0),
    },
    delta: {
      xpGained,
      totalXp,
      level,
      ...(level > levelForXp(before.totalXp) && { leveledUpTo: level }),
      rankKey,
      unlockedBadges,
      questsCompleted: quests.completed,
      ...(signals.comboLen !== undefined && { comboLen: signals.comboLen }),
      streak: { current: streak.current, longest: streak.longest, changed },
      dailyGoalReached,
    },
  };
}

// ---- Two copies of one profile, as after studying on the phone

/** What only grows takes the larger value; the rest comes from the copy last studied with, `b` on a tie. */
export function mergeGamificationProfiles(
  a: GamificationProfile,
  b: GamificationProfile,
): GamificationProfile {
  const base = isAhead(a, b) ? a : b;
  return {
    ...base,
    schemaVersion: GAMIFICATION_SCHEMA_VERSION,
    totalXp: Math.max(a.totalXp, b.totalXp),
    streak: { ...base.streak, longest: Math.max(a.streak.longest, b.streak.longest) },
    badges: mergeBadges(a.badges, b.badges),
    weekStats: mergeWeek(a.weekStats, b.weekStats, base.weekStats),
    lifetime: {
      cardsReviewed: Math.max(a.lifetime.cardsReviewed, b.lifetime.cardsReviewed),
      quizzesCompleted: Math.max(a.lifetime.quizzesCompleted, b.lifetime.quizzesCompleted),
    },
    goalDaysHit: Math.max(a.goalDaysHit, b.goalDaysHit),
  };
}

/**
 * Puts the counts of the other profile's day and week in the place of those of another date. Where the
 * clocks differ, or around midnight, one device's today is the other's yesterday.
 */
export function withDateOf(
  profile: GamificationProfile,
  { todayStats, quests, weekStats }: GamificationProfile,
): GamificationProfile {
  return {
    ...profile,
    ...(profile.todayStats.day !== todayStats.day && { todayStats, quests }),
    ...(profile.weekStats.week !== weekStats.week && { weekStats }),
  };
}

/** On the same day, more has been done in the one that has earned more. */
function isAhead(a: GamificationProfile, b: GamificationProfile): boolean {
  if (freshness(a) !== freshness(b)) return freshness(a) > freshness(b);
  return a.todayStats.day === b.todayStats.day && a.todayStats.xpEarned > b.todayStats.xpEarned;
}

/** The last day studied, which compares as text. */
export function freshness(profile: GamificationProfile): string {
  return profile.streak.lastStudyDay ?? profile.todayStats.day;
}

/** The badges of both, each with its earlier time. */
export function mergeBadges(
  a: Readonly<Record<string, string>>,
  b: Readonly<Record<string, string>>,
): Record<string, string> {
  const merged = { ...a };
  for (const [id, unlockedAt] of Object.entries(b)) {
    const known = merged[id];
    if (known === undefined || unlockedAt < known) merged[id] = unlockedAt;
  }
  return merged;
}

export function mergeWeek(a: WeekStats, b: WeekStats, fresher: WeekStats): WeekStats {
  if (a.week !== b.week) return fresher;
  return { week: a.week, xpEarned: Math.max(a.xpEarned, b.xpEarned) };
}
