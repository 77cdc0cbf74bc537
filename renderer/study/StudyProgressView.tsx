import { useTranslation } from 'react-i18next';
import { invoke } from '../bridge';
import { formatDate } from '../i18n';
import { useLoaded } from '../shell/useLoaded';
import { Empty, ErrorLine } from '../ui/messages';
import './study.css';

/** The quizzes taken so far, newest first. */
export function StudyProgressView({ onOpenSession }: { onOpenSession: (id: string) => void }) {
  const { t } = useTranslation();
  const { value, error } = useLoaded('attempts', () => invoke('quiz:allAttempts', {}));
  const attempts = value?.attempts.toSorted((a, b) => b.completedAt.localeCompare(a.completedAt));
  return (
    <div className="page study-page">
      <h1>{t('quiz.progress.title')}</h1>
      {error && <ErrorLine>{error}</ErrorLine>}
      {attempts?.length === 0 && <Empty text={t('quiz.progress.empty')} />}
      <ul>
        {attempts?.map((attempt) => (
          <li key={attempt.id}>
            <button
              type="button"
              className="attempt"
              onClick={() => onOpenSession(attempt.sessionId)}
            >
              <b>{attempt.sessionTitle}</b>
              <span>{formatDate(new Date(attempt.completedAt))}</span>
              <span>{Math.round(attempt.scorePct)}%</span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  );
}
