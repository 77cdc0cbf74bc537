import { useTranslation } from 'react-i18next';
import styles from './AiProviderSection.module.css';

export function CloudPanel({ hasAccount }: { hasAccount: boolean }) {
  const { t } = useTranslation();
  if (!hasAccount) return <p className={styles.warning}>{t('failure.cloudAccount')}</p>;
  return (
    <div>
      <b>{t('settings.ai.orbeloCloud.readyTitle')}</b>
      <p className="field-help">{t('settings.ai.orbeloCloud.readyBody')}</p>
    </div>
  );
}
