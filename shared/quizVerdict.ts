import type { QuizVerdictWire } from './records';

export function verdictForScore(scorePct: number): QuizVerdictWire {
  if (scorePct >= 75) return 'correct';
  return scorePct >= 40 ? 'partial' : 'wrong';
}
