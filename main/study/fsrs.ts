// When a card is due again: the FSRS-4.5 model of memory, with one short wait after every "again" and
// whole days after everything else.

export type Rating = 1 | 2 | 3 | 4;

/** How a card sits in somebody's memory. */
export interface Memory {
  /** Days until the chance of recall has fallen to 90 %. */
  stability: number;
  /** 1 to 10 */
  difficulty: number;
}

/** The model's own default parameters. */
const W = [
  0.4872, 1.4003, 3.7145, 13.8206, 5.1618, 1.2298, 0.8975, 0.031, 1.6474, 0.1367, 1.0461, 2.1072,
  0.0793, 0.3246, 1.587, 0.2272, 2.8755,
] as const;
const DECAY = -0.5;
const FACTOR = 19 / 81;
const DESIRED_RETENTION = 0.9;
const MAX_INTERVAL_DAYS = 365;
const RELEARN_MINUTES = 10;
const MINUTES_PER_DAY = 1440;

/** `previous` is absent for a card that was never rated. */
export function fsrsNext(
  previous: Memory | undefined,
  rating: Rating,
  elapsedDays: number,
): Memory & { intervalMinutes: number } {
  const memory = previous ? reviewed(previous, rating, Math.max(0, elapsedDays)) : first(rating);
  const intervalMinutes =
    rating === 1 ? RELEARN_MINUTES : intervalDays(memory.stability) * MINUTES_PER_DAY;
  return { ...memory, intervalMinutes };
}

function first(rating: Rating): Memory {
  return {
    stability: Math.max(W[(rating - 1) as 0 | 1 | 2 | 3], 0.1),
    difficulty: withinDifficulty(W[4] - (rating - 3) * W[5]),
  };
}

function reviewed({ stability, difficulty }: Memory, rating: Rating, elapsedDays: number): Memory {
  const recall = (1 + (FACTOR * elapsedDays) / stability) ** DECAY;
  return {
    stability:
      rating === 1
        ? afterLapse(stability, difficulty, recall)
        : afterRecall(stability, difficulty, recall, rating),
    // Drawn a little towards the difficulty of a card first rated "good".
    difficulty: withinDifficulty(W[7] * W[4] + (1 - W[7]) * (difficulty - W[6] * (rating - 3))),
  };
}

function afterRecall(
  stability: number,
  difficulty: number,
  recall: number,
  rating: Rating,
): number {
  const growth =
    Math.exp(W[8]) *
    (11 - difficulty) *
    stability ** -W[9] *
    (Math.exp(W[10] * (1 - recall)) - 1) *
    (rating === 2 ? W[15] : 1) *
    (rating === 4 ? W[16] : 1);
  return stability * (growth + 1);
}

/** Forgetting never makes a memory more stable. */
function afterLapse(stability: number, difficulty: number, recall: number): number {
  const relearnt =
    W[11] * difficulty ** -W[12] * ((stability + 1) ** W[13] - 1) * Math.exp(W[14] * (1 - recall));
  return Math.min(stability, relearnt);
}

function intervalDays(stability: number): number {
  const days = Math.round((stability / FACTOR) * (DESIRED_RETENTION ** (1 / DECAY) - 1));
  return Math.min(MAX_INTERVAL_DAYS, Math.max(1, days));
}

function withinDifficulty(value: number): number {
  return Math.min(10, Math.max(1, value));
}
