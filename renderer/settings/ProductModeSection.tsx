import { useTranslation } from 'react-i18next';
import { SPACES } from '../../shared/choices';
import { useSettings } from '../data/settings';
import { Section, Stamp } from '../parts/Section';
import { Segmented } from '../ui/Segmented';
import { useSaving } from './useSaving';

/** Which spaces the window has. It follows at once. */
export function ProductModeSection() {
  const { t } = useTranslation();
  const { productMode = 'both' } = useSettings();
  const [save, saving] = useSaving();
  return (
    <Section
      id="product-mode"
      title={t('settings.productMode.title')}
      help={t('settings.productMode.help')}
    >
      <Segmented
        label={t('settings.productMode.title')}
        value={productMode}
        options={(['both', ...SPACES] as const).map((mode) => [
          mode,
          t(`settings.productMode.${mode}`),
        ])}
        onChange={(next) => save({ productMode: next })}
      />
      <Stamp of={saving} />
    </Section>
  );
}
