import { useTranslation } from 'react-i18next';
import { PRODUCT_MODES } from '../../shared/choices';
import type { ProductMode } from '../../shared/session';
import type { UiLanguage } from '../../shared/settings';
import { SUPPORTED_UI_LANGUAGES } from '../data/uiLanguage';
import type { ThemeControls } from '../data/useTheme';
import { Button } from '../ui/Button';
import { AiProviderSection } from './AiProviderSection';
import { AppearanceSection } from './AppearanceSection';
import { Choice } from './Choice';
import { Section } from './Section';
import './settings.css';

export function SettingsPage({
  themeControls,
  uiLanguage,
  onUiLanguageChange,
  productMode,
  onProductModeChange,
  onOpenRelationTypes,
}: {
  themeControls: ThemeControls;
  uiLanguage: UiLanguage;
  onUiLanguageChange: (language: UiLanguage) => void;
  productMode: ProductMode;
  onProductModeChange: (mode: ProductMode) => void;
  onOpenRelationTypes: () => void;
}) {
  const { t } = useTranslation();
  return (
    <div className="page settings-page">
      <h1>{t('settings.title')}</h1>
      <AppearanceSection controls={themeControls} />
      <Section title={t('settings.language.label')} help={t('settings.language.help')}>
        <Choice
          label={t('settings.language.label')}
          value={uiLanguage}
          options={SUPPORTED_UI_LANGUAGES.map((code) => [code, t(`lang.${code}`)])}
          onChange={onUiLanguageChange}
        />
      </Section>
      <Section title={t('settings.productMode.title')} help={t('settings.productMode.help')}>
        <Choice
          label={t('settings.productMode.title')}
          value={productMode}
          options={PRODUCT_MODES.map((mode) => [mode, t(`settings.productMode.${mode}`)])}
          onChange={onProductModeChange}
        />
      </Section>
      <AiProviderSection />
      <Section title={t('settings.relations.title')} help={t('settings.relations.help')}>
        <Button variant="neutral" size="sm" onClick={onOpenRelationTypes}>
          {t('settings.relations.manage')}
        </Button>
      </Section>
    </div>
  );
}
