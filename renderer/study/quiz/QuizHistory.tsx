import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { QuizAttemptWire as QuizAttempt } from '../../../shared/records';
import { formatDay } from '../../data/format';
import { Icon } from '../../ui/Icon';
import { Desk } from '../Desk';
import styles from './history.module.css';
import { QuizResults } from './QuizResults';
import { ScoreChart } from './ScoreChart';

/** The quizzes taken on a session. */
export function QuizHistory({ attempts }: { attempts: QuizAttempt[] }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const [shown, setShown] = useState<QuizAttempt | null>(null);
  const oldestFirst = attempts.toSorted((a, b) => (a.completedAt < b.completedAt ? -1 : 1));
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
              points={oldestFirst.map(({ completedAt, scorePct }) => ({
                date: completedAt,
                scorePct,
              }))}
            />
          )}
          <ul>
            {oldestFirst.toReversed().map((attempt) => (
              <li key={attempt.id}>
                <button type="button" className={styles.row} onClick={() => setShown(attempt)}>
                  <span>{formatDay(attempt.completedAt)}</span>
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
        <Desk
          title={`${t('quiz.resultsTitle')} · ${formatDay(shown.completedAt)}`}
          onClose={() => setShown(null)}
        >
          <QuizResults answers={shown.answers} onClose={() => setShown(null)} />
        </Desk>
      )}
    </section>
  );
}
