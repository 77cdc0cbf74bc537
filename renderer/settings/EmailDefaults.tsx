import { useTranslation } from 'react-i18next';
import { useSettings } from '../data/settings';
import { Section, Stamp } from '../parts/Section';
import { OptionCards } from './OptionCards';
import { useSaving } from './useSaving';

export function EmailDefaults() {
  const { t } = useTranslation();
  const { emailProvider = 'mailto' } = useSettings();
  const [save, saving] = useSaving();
  return (
    <Section id="email" title={t('settings.email.title')} help={t('settings.email.help')}>
      <OptionCards
        label={t('settings.email.title')}
        look="radio"
        columns={2}
        value={emailProvider}
        options={(['mailto', 'gmail'] as const).map((provider) => ({
          value: provider,
          title: t(`settings.email.${provider}.label`),
          blurb: t(`settings.email.${provider}.blurb`),
        }))}
        onChange={(next) => save({ emailProvider: next })}
      />
      <Stamp of={saving} />
    </Section>
  );
}
