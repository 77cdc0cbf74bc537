import { useTranslation } from 'react-i18next';
import type { QuizAttemptSummaryWire as AttemptSummary } from '../../shared/records';
import { invoke } from '../data/bridge';
import { anyStudy } from '../data/gamification';
import { useNavigate } from '../data/navigation';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Empty } from '../ui/messages';
import styles from './quiz/history.module.css';
import { ScoreChart } from './quiz/ScoreChart';
import './study.css';

/** How the quizzes on all sessions went, over time and one by one. */
export function StudyProgressView() {
  const { t } = useTranslation();
  const { open, openSession } = useNavigate();
  const { value, error } = useLoaded('quizzes', () => invoke('quiz:allAttempts', {}), anyStudy);
  const attempts = value?.attempts;
  return (
    <div className="page study-page">
      <h1>{t('quiz.progress.title')}</h1>
      {error && <FailureLine of={error} />}
      {attempts?.length === 0 && (
        <Empty text={t('quiz.progress.empty')}>
          <Button onClick={() => open({ kind: 'study-home' })}>{t('nav.studyHome')}</Button>
        </Empty>
      )}
      {attempts && attempts.length > 0 && (
        <>
          <section className={styles.part} aria-labelledby="all-quizzes">
            <h2 id="all-quizzes">{t('quiz.progress.overall')}</h2>
            <ScoreChart
              height={160}
              points={attempts.map(({ completedAt, scorePct, sessionTitle }) => ({
                date: completedAt,
                scorePct,
                label: sessionTitle,
              }))}
            />
          </section>
          <section className={styles.part} aria-labelledby="quizzes-by-session">
            <h2 id="quizzes-by-session">{t('quiz.progress.bySession')}</h2>
            <ul>
              {bySession(attempts).map((own) => (
                <li key={own[0]!.sessionId}>
                  <SessionRow attempts={own} onOpen={openSession} />
                </li>
              ))}
            </ul>
          </section>
        </>
      )}
    </div>
  );
}

function SessionRow({
  attempts,
  onOpen,
}: {
  attempts: AttemptSummary[];
  onOpen: (sessionId: string) => void;
}) {
  const { t } = useTranslation();
  const { sessionId, sessionTitle } = attempts[0]!;
  const scores = attempts.map(({ scorePct }) => Math.round(scorePct));
  return (
    <button type="button" className={styles.session} onClick={() => onOpen(sessionId)}>
      <b>{sessionTitle}</b>
      <span>{t('quiz.progress.attempts', { count: attempts.length })}</span>
      <span>
        {t('quiz.progress.best')}: {Math.max(...scores)}%
      </span>
      <span>
        {t('quiz.progress.latest')}: {scores.at(-1)}%
      </span>
      <Icon name="chevron-right" />
    </button>
  );
}

/** The session of the latest quiz first; its quizzes in the order they were taken. */
export function bySession(attempts: AttemptSummary[]): AttemptSummary[][] {
  const groups = new Map<string, AttemptSummary[]>();
  for (const attempt of attempts) {
    groups.set(attempt.sessionId, [...(groups.get(attempt.sessionId) ?? []), attempt]);
  }
  const latest = (own: AttemptSummary[]) => own.at(-1)!.completedAt;
  return [...groups.values()].sort((a, b) => (latest(a) > latest(b) ? -1 : 1));
}
