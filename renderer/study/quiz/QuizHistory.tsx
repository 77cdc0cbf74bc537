import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { QuizAttemptWire as QuizAttempt } from '../../../shared/records';
import { invoke } from '../../data/bridge';
import { formatDate } from '../../data/i18n';
import { Icon } from '../../ui/Icon';
import { Desk } from '../Desk';
import styles from './history.module.css';
import { QuizResults } from './QuizResults';
import { ScoreChart } from './ScoreChart';

/** The quizzes taken on a session. Read again when `refreshToken` changes; nothing while there are none. */
export function QuizHistory({
  sessionId,
  refreshToken = 0,
}: {
  sessionId: string;
  refreshToken?: number;
}) {
  const { t } = useTranslation();
  const attempts = useAttempts(sessionId, refreshToken);
  const [isOpen, setIsOpen] = useState(false);
  const [shown, setShown] = useState<QuizAttempt | null>(null);
  if (attempts.length === 0) return null;
  return (
    <section>
      <button
        type="button"
        className={styles.toggle}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Icon name="chevron-right" />
        {t('quiz.history.title')}
      </button>
      {isOpen && (
        <>
          {attempts.length > 1 && (
            <ScoreChart
              points={attempts.map(({ completedAt, scorePct }) => ({
                date: completedAt,
                scorePct,
              }))}
            />
          )}
          <ul>
            {attempts.toReversed().map((attempt) => (
              <li key={attempt.id}>
                <button type="button" className={styles.row} onClick={() => setShown(attempt)}>
                  <span>{dateOf(attempt)}</span>
                  <b>
                    {t('quiz.history.attempt', {
                      score: Math.round(attempt.scorePct),
                      correct: attempt.correct,
                      total: attempt.total,
                    })}
                  </b>
                  <small>{attempt.endless && t('quiz.endless')}</small>
                  <Icon name="chevron-right" />
                </button>
              </li>
            ))}
          </ul>
        </>
      )}
      {shown && (
        <Desk title={`${t('quiz.resultsTitle')} · ${dateOf(shown)}`} onClose={() => setShown(null)}>
          <QuizResults answers={shown.answers} onClose={() => setShown(null)} />
        </Desk>
      )}
    </section>
  );
}

function dateOf({ completedAt }: QuizAttempt): string {
  const time = Date.parse(completedAt);
  return Number.isNaN(time) ? '—' : formatDate(time);
}

/** Oldest first. After a failure the list stays as it was. */
function useAttempts(sessionId: string, refreshToken: number): QuizAttempt[] {
  const [found, setFound] = useState<{ of: string; attempts: QuizAttempt[] } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new token asks for a new reading
  useEffect(() => {
    let isWanted = true;
    invoke('quiz:listAttempts', { sessionId }).then(
      ({ attempts }) => {
        const oldestFirst = attempts.toSorted((a, b) => (a.completedAt < b.completedAt ? -1 : 1));
        if (isWanted) setFound({ of: sessionId, attempts: oldestFirst });
      },
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [sessionId, refreshToken]);
  return found?.of === sessionId ? found.attempts : [];
}
