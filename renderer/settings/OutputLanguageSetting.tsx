import { useTranslation } from 'react-i18next';
import { LANGUAGE_CODES } from '../../shared/choices';
import { useSettings } from '../data/settings';
import { Section, Stamp } from '../parts/Section';
import { Choice } from './Choice';
import { useSaving } from './useSaving';

/** The language in which the model writes. */
export function OutputLanguageSetting() {
  const { t } = useTranslation();
  const { summaryLanguage = 'auto' } = useSettings();
  const [save, saving] = useSaving();
  return (
    <Section
      id="output-language"
      title={t('settings.outputLanguage.title')}
      help={t('settings.outputLanguage.help')}
    >
      <Choice
        label={t('settings.outputLanguage.title')}
        value={summaryLanguage}
        options={LANGUAGE_CODES.map((code) => [
          code,
          code === 'auto' ? t('session.card.langAuto') : t(`lang.${code}`),
        ])}
        onChange={(next) => save({ summaryLanguage: next })}
      />
      <Stamp of={saving} />
    </Section>
  );
}
