import { useTranslation } from 'react-i18next';
import { BRAND } from '../../shared/build';
import { invoke } from '../data/bridge';
import { formatDate } from '../data/format';
import { nothing } from '../data/sessionsBus';
import { useSettings } from '../data/settings';
import { useLoaded } from '../data/useLoaded';
import { BrandWordmark, brandFor } from '../parts/Brand';
import { Section } from '../parts/Section';
import styles from './AboutSection.module.css';
import { UpdateCheck } from './UpdateCheck';

export function AboutSection() {
  const { t } = useTranslation();
  const { productMode } = useSettings();
  const { value: app } = useLoaded('app', () => invoke('app:getInfo', {}), nothing);
  return (
    <div className={styles.about} id="about">
      <BrandWordmark brand={brandFor(productMode)} className={styles.wordmark} />
      <Section title={t('settings.about.title')} help={t('settings.about.help')}>
        <dl className={styles.facts}>
          <dt>{t('settings.about.version')}</dt>
          <dd>{app?.appVersion ?? '…'}</dd>
          <dt>{t('settings.about.built')}</dt>
          <dd>{app ? formatDate(Date.parse(app.buildDate)) : '…'}</dd>
          <dt>{t('settings.about.company')}</dt>
          <dd>{BRAND.company}</dd>
          <dt>{t('settings.about.website')}</dt>
          <dd>
            <Outside href={BRAND.website}>{BRAND.website}</Outside>
          </dd>
          <dt>{t('settings.about.contact')}</dt>
          <dd>
            <Outside href={`mailto:${BRAND.email}`}>{BRAND.email}</Outside>
          </dd>
        </dl>
        <UpdateCheck />
        <p className="field-help">{BRAND.copyright}</p>
      </Section>
    </div>
  );
}

/** Opens in the system's browser or mail program. */
function Outside({ href, children }: { href: string; children: string }) {
  return (
    <a href={href} target="_blank" rel="noreferrer">
      {children}
    </a>
  );
}
