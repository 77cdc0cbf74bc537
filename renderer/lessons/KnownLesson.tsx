import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../shared/translations';
import { Button } from '../ui/Button';
import { moveFocusOn } from '../ui/focus';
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
  const box = useRef<HTMLDivElement>(null);
  // The button that was pressed to import it can do nothing more.
  useEffect(() => {
    const dialog = box.current!.closest<HTMLElement>('[role=dialog]');
    moveFocusOn(dialog, box.current!.querySelector('button'));
  }, []);
  return (
    <div className={styles.known} role="alert" ref={box}>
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
