import { useTranslation } from 'react-i18next';
import { useSettings } from '../data/settings';
import { Section, Stamp } from '../parts/Section';
import { Segmented } from '../ui/Segmented';
import { useSaving } from './useSaving';

/** Which key turns a click on a picture into naming a face. */
export function TagGestureSection() {
  const { t } = useTranslation();
  const { tagGestureModifier = 'shift' } = useSettings();
  const [save, saving] = useSaving();
  return (
    <Section
      id="tag-gesture"
      title={t('settings.tagGesture.title')}
      help={t('settings.tagGesture.help')}
    >
      <Segmented
        label={t('settings.tagGesture.title')}
        value={tagGestureModifier}
        options={(['shift', 'alt', 'meta'] as const).map((key) => [
          key,
          t(`settings.tagGesture.opt.${key}`),
        ])}
        onChange={(next) => save({ tagGestureModifier: next })}
      />
      <Stamp of={saving} />
    </Section>
  );
}
