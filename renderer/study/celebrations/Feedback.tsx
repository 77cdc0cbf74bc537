import { useTranslation } from 'react-i18next';
import { Icon } from '../../ui/Icon';
import styles from './Feedback.module.css';

export function XpToast({ xp }: { xp: number }) {
  const { t } = useTranslation();
  return (
    <div className={styles.toast} role="status">
      <Icon name="sparkles" />
      {t('gamification.toast.xp', { xp })}
    </div>
  );
}

export function ComboBanner({ combo }: { combo: number }) {
  const { t } = useTranslation();
  return (
    <div className={styles.combo} role="status">
      <span>{t('gamification.combo', { combo })}</span>
    </div>
  );
}
