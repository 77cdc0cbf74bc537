import { useTranslation } from 'react-i18next';
import type { ArtifactAudience } from '../../shared/artifactTypes';
import { audienceFor } from '../../shared/audience';
import { artifactTypeName, useArtifactTypes } from '../data/artifactTypes';
import { useSettings } from '../data/settings';
import { Section, Stamp } from '../parts/Section';
import styles from './ArtifactAudienceSection.module.css';
import choices from './choices.module.css';
import { useSaving } from './useSaving';

const LEVELS: readonly ArtifactAudience[] = ['internal', 'client', 'optional'];

/** Which results a client may read. Stored is only what differs from what Orbelo suggests. */
export function ArtifactAudienceSection() {
  const { t } = useTranslation();
  const { artifactAudience: overrides = {} } = useSettings();
  const types = useArtifactTypes();
  const [save, saving] = useSaving();

  const change = (typeId: string, level: ArtifactAudience) => {
    const { [typeId]: _, ...others } = overrides;
    const next = level === audienceFor(typeId, {}) ? others : { ...others, [typeId]: level };
    save({ artifactAudience: Object.keys(next).length > 0 ? next : undefined });
  };
  return (
    <Section id="audience" title={t('settings.audience.title')} help={t('settings.audience.help')}>
      <div className={styles.levels}>
        {types.map(({ id }) => {
          const name = artifactTypeName(id, types, t);
          return (
            <div key={id} role="radiogroup" aria-label={name}>
              <span>
                {name}
                {Object.hasOwn(overrides, id) && <em>{t('settings.audience.overridden')}</em>}
              </span>
              {LEVELS.map((level) => (
                <label key={level}>
                  <input
                    type="radio"
                    className={choices.unseen}
                    name={`audience-${id}`}
                    checked={audienceFor(id, overrides) === level}
                    onChange={() => change(id, level)}
                  />
                  {t(`settings.audience.level.${level}`)}
                </label>
              ))}
            </div>
          );
        })}
      </div>
      <Stamp of={saving} />
    </Section>
  );
}
