import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../shared/translations';
import { explain } from '../data/failures';
import { ErrorLine } from '../ui/messages';
import styles from './FailureLine.module.css';

/** Any failure (an error or the text of one) as a plain sentence, with the program's own words behind it. */
export function FailureLine({
  of: failure,
  otherwise = 'pipeline.progress.errorTitle',
}: {
  of: unknown;
  /** The key of what to say when the failure has no sentence of its own. */
  otherwise?: TextKey;
}) {
  const { t } = useTranslation();
  const { sentence = otherwise, details } = explain(failure);
  return (
    <ErrorLine>
      {t(sentence)}
      {details && (
        <details className={styles.details}>
          <summary>{t('failure.details')}</summary>
          <pre>{details}</pre>
        </details>
      )}
    </ErrorLine>
  );
}
