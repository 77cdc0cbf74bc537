import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../shared/translations';
import { explain } from '../data/failures';
import { ErrorLine } from '../ui/messages';
import styles from './FailureSentence.module.css';

export interface ShownFailure {
  /** An error, or the text of one. */
  of: unknown;
  /** The key of what to say when the failure has no sentence of its own. */
  otherwise?: TextKey;
  /** The key of a sentence that takes this one in, as `{{error}}`. */
  within?:
    | 'quiz.generationFailed'
    | 'quiz.gradingFailed'
    | 'quiz.savingFailed'
    | 'study.flashcardReview.gradeFailed';
}

/** Any failure as one plain sentence, with the program's own words behind it. */
export function FailureSentence({
  of: failure,
  otherwise = 'pipeline.progress.errorTitle',
  within,
  children,
}: ShownFailure & { children?: ReactNode }) {
  const { t } = useTranslation();
  const { sentence, link, details } = explain(failure);
  return (
    <ErrorLine
      below={
        <>
          {link && (
            <>
              {' '}
              <a href={link}>{new URL(link).host}</a>
            </>
          )}
          {details && (
            <details className={styles.details}>
              <summary>{t('failure.details')}</summary>
              <pre>{details}</pre>
            </details>
          )}
          {children}
        </>
      }
    >
      {within && t(within, { error: sentence ? t(sentence) : '' })}
      {!within && (sentence ? t(sentence) : <span className="sentence">{t(otherwise)}</span>)}
    </ErrorLine>
  );
}
