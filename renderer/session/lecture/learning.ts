import type { QuizAttemptWire as QuizAttempt } from '../../../shared/records';
import { normalizeInlineLatex } from '../../parts/inlineLatex';

/** The first thing a summary says, as plain text; undefined when it says nothing but headings. */
export function mainTakeaway(summary: string | null): string | undefined {
  const first = (summary ?? '')
    .split(/\n\s*\n/)
    .map((block) => block.replace(/^\s*#{1,6}\s.*$/gm, '').trim())
    // A remark in brackets is about the notes, not about the lecture.
    .find((block) => block && !/^\([^)]*\)$/.test(block));
  if (!first) return undefined;
  const plain = normalizeInlineLatex(first)
    .replace(/\*\*([^*]+)\*\*/g, '$1')
    .replace(/\*([^*]+)\*/g, '$1')
    .replace(/`([^`]+)`/g, '$1');
  return plain
    .split('\n')
    .map((line) =>
      line
        .replace(/^\s*(?:[-*+]|\d+\.)\s+/, '')
        .replace(/[ \t]+/g, ' ')
        .trim(),
    )
    .filter(Boolean)
    .join('\n')
    .replace(/^\([^)]*\)\s*/, '')
    .trim();
}

export function countWords(text: string | null): number {
  return (text ?? '').split(/\s+/).filter(Boolean).length;
}

/** In steps of five minutes. */
export function estimateStudyMinutes({
  summaryWords,
  concepts,
  flashcards,
  openQuestions,
}: {
  summaryWords: number;
  concepts: number;
  flashcards: number;
  openQuestions: number;
}): number {
  const minutes = summaryWords / 200 + concepts * 0.75 + flashcards * 0.5 + openQuestions;
  return Math.max(5, Math.ceil(minutes / 5) * 5);
}

export function latestAttempt<A extends Pick<QuizAttempt, 'completedAt'>>(
  attempts: A[],
): A | undefined {
  return attempts.reduce<A | undefined>(
    (latest, attempt) => (latest && latest.completedAt >= attempt.completedAt ? latest : attempt),
    undefined,
  );
}

/** A concept is strong when every answer about it was right. */
export function conceptBreakdown({ answers }: Pick<QuizAttempt, 'answers'>): {
  strong: string[];
  needsReview: string[];
} {
  const isStrong = new Map<string, boolean>();
  for (const { question, verdict } of answers) {
    const concept = question.concept?.trim();
    if (!concept) continue;
    isStrong.set(concept, (isStrong.get(concept) ?? true) && verdict === 'correct');
  }
  const concepts = [...isStrong.keys()];
  return {
    strong: concepts.filter((concept) => isStrong.get(concept)),
    needsReview: concepts.filter((concept) => !isStrong.get(concept)),
  };
}
