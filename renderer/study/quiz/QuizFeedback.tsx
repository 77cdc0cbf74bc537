import { useTranslation } from 'react-i18next';
import { normalizeInlineLatex } from '../../parts/inlineLatex';
import { CardSource } from '../cards/CardSource';
import styles from './quiz.module.css';
import type { QuizGrade, QuizQueueItem } from './quizRun';

const VERDICT_MARK = { correct: '✓', partial: '~', wrong: '✗' };

export function QuizFeedback({
  item: { question },
  grade: { verdict, scorePct, feedback },
  followUpQueued,
}: {
  item: QuizQueueItem;
  grade: QuizGrade;
  followUpQueued: boolean;
}) {
  const { t } = useTranslation();
  const { kind, expectedAnswer, explanation, sessionId, seekSec, pageNum, sourceText } = question;
  const isOpen = kind === 'open';
  return (
    <>
      <p className={styles.verdict} data-mark={verdict} role="status">
        <span aria-hidden="true">{VERDICT_MARK[verdict]}</span> {t(`quiz.${verdict}`)}
        {isOpen && <b>{Math.round(scorePct)}%</b>}
      </p>
      {isOpen && expectedAnswer && (
        <div className={styles.because}>
          <b>{t('quiz.expectedAnswer')}</b>
          <p>{normalizeInlineLatex(expectedAnswer)}</p>
        </div>
      )}
      {feedback && (
        <div className={styles.because}>
          <p>{normalizeInlineLatex(feedback)}</p>
        </div>
      )}
      {explanation && verdict !== 'correct' && (
        <div className={styles.because}>
          <b>{t('quiz.explanation')}</b>
          <p>{normalizeInlineLatex(explanation)}</p>
        </div>
      )}
      <div className={styles.under}>
        <CardSource {...{ sessionId, seekSec, pageNum, sourceText }} />
      </div>
      {followUpQueued && (
        <p className={styles.followUp} role="status">
          {t('quiz.followUpQueued')}
        </p>
      )}
    </>
  );
}
