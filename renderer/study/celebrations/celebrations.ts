import type { GamificationDelta } from '../../../shared/gamification';

/** What is worth a moment of its own. */
export type Celebration =
  { kind: 'level'; level: number; rankKey: string } | { kind: 'badge'; badgeId: string };

export interface Celebrating {
  /** Goes by itself; each study event begins it anew. */
  feedback: { token: number; xp: number | null; combo: number | null };
  /** One at a time, until the user has seen it. */
  queue: Celebration[];
  /** Times that the day's goal was reached without any other reason to celebrate. */
  goals: number;
}

export const NOTHING_YET: Celebrating = {
  feedback: { token: 0, xp: null, combo: null },
  queue: [],
  goals: 0,
};

const SHORTEST_COMBO = 3;

/** The level comes first, then the badges in the order of the shelf. */
export function celebrate(
  { feedback, queue, goals }: Celebrating,
  delta: GamificationDelta,
): Celebrating {
  const { xpGained, comboLen = 0, leveledUpTo, rankKey, unlockedBadges, dailyGoalReached } = delta;
  const moments: Celebration[] = unlockedBadges.map((badgeId) => ({ kind: 'badge', badgeId }));
  if (leveledUpTo !== undefined) moments.unshift({ kind: 'level', level: leveledUpTo, rankKey });
  return {
    feedback: {
      token: feedback.token + 1,
      xp: xpGained > 0 ? xpGained : null,
      combo: comboLen >= SHORTEST_COMBO ? comboLen : null,
    },
    queue: [...queue, ...moments],
    goals: goals + (moments.length === 0 && dailyGoalReached ? 1 : 0),
  };
}
