import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Space } from '../../shared/session';
import type { Settings } from '../../shared/settings';
import { BrandWordmark } from '../shell/Brand';
import { errorText } from '../shell/errors';
import { patchSettings } from '../shell/settings';
import { Button } from '../ui/Button';
import { ErrorLine } from '../ui/messages';
import './setup.css';

/** What a new user sees in place of the shell. Nothing is saved before its end. */
export function SetupWizard({
  onComplete,
}: {
  onComplete: (saved: Settings, landing?: Space) => void;
}) {
  const { t } = useTranslation();
  const [error, setError] = useState<string | null>(null);
  const finish = () =>
    patchSettings({ setupComplete: true }).then(
      (saved) => onComplete(saved),
      (failure) => setError(errorText(failure)),
    );
  return (
    <div className="setup">
      <div className="setup-page">
        <BrandWordmark />
        <h1>{t('setup.welcomeTitle')}</h1>
        <p className="setup-sub">{t('setup.welcomeSubtitle')}</p>
        {error && <ErrorLine>{error}</ErrorLine>}
        <Button onClick={finish}>{t('common.continue')}</Button>
      </div>
    </div>
  );
}
