import { useTranslation } from 'react-i18next';
import { PRODUCT_MODES } from '../../shared/choices';
import { applyUiLanguage } from '../data/i18n';
import { useNavigate } from '../data/navigation';
import { changeSettings, useSettings } from '../data/settings';
import { SUPPORTED_UI_LANGUAGES } from '../data/uiLanguage';
import { Button } from '../ui/Button';
import { AiProviderSection } from './AiProviderSection';
import { AppearanceSection } from './AppearanceSection';
import { Choice } from './Choice';
import { Section } from './Section';
import './settings.css';

export function SettingsPage() {
  const { t } = useTranslation();
  const { uiLanguage = 'en', productMode = 'both' } = useSettings();
  const { open } = useNavigate();
  return (
    <div className="page settings-page">
      <h1>{t('settings.title')}</h1>
      <AppearanceSection />
      <Section title={t('settings.language.label')} help={t('settings.language.help')}>
        <Choice
          label={t('settings.language.label')}
          value={uiLanguage}
          options={SUPPORTED_UI_LANGUAGES.map((code) => [code, t(`lang.${code}`)])}
          onChange={(next) => {
            applyUiLanguage(next);
            changeSettings({ uiLanguage: next });
          }}
        />
      </Section>
      <Section title={t('settings.productMode.title')} help={t('settings.productMode.help')}>
        <Choice
          label={t('settings.productMode.title')}
          value={productMode}
          options={PRODUCT_MODES.map((mode) => [mode, t(`settings.productMode.${mode}`)])}
          onChange={(next) => changeSettings({ productMode: next })}
        />
      </Section>
      <AiProviderSection />
      <Section title={t('settings.relations.title')} help={t('settings.relations.help')}>
        <Button variant="neutral" size="sm" onClick={() => open({ kind: 'relation-types' })}>
          {t('settings.relations.manage')}
        </Button>
      </Section>
    </div>
  );
}
