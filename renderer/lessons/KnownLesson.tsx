import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../shared/translations';
import { Button } from '../ui/Button';
import styles from './lessons.module.css';

/** A lesson that is to be imported is there already: the user opens that one, or makes a copy. */
export function KnownLesson({
  text = 'gamification.add.lessonDuplicate',
  title,
  isBusy,
  onOpen,
  onImportAnyway,
}: {
  text?: TextKey;
  title: string;
  isBusy: boolean;
  /** Absent where it can't be led to. */
  onOpen?: () => void;
  onImportAnyway: () => void;
}) {
  const { t } = useTranslation();
  return (
    <div className={styles.known} role="alert">
      <p>
        {t(text)}
        {title && ` — ${title}`}
      </p>
      {onOpen && (
        <Button size="sm" disabled={isBusy} onClick={onOpen}>
          {t('gamification.add.lessonOpenExisting')}
        </Button>
      )}
      <Button variant="ghost" size="sm" disabled={isBusy} onClick={onImportAnyway}>
        {t('gamification.add.lessonImportAnyway')}
      </Button>
    </div>
  );
}
