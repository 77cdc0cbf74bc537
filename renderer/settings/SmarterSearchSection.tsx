import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { type SemanticSearch, useSemanticSearch } from '../data/useSemanticSearch';
import { FailureLine } from '../parts/FailureLine';
import { Section } from '../parts/Section';
import { Switch } from '../ui/fields';
import { Progress } from '../ui/messages';
import styles from './choices.module.css';

/** Search by meaning, besides that by words. */
export function SmarterSearchSection() {
  const { t } = useTranslation();
  const search = useSemanticSearch();
  const { status, isBusy, failure, enable, disable } = search;
  const id = useId();
  return (
    <Section
      id="smarter-search"
      title={t('settings.smarterSearch.title')}
      help={t('settings.smarterSearch.help')}
    >
      {status?.available === false ? (
        <p className="banner">{t('settings.smarterSearch.unavailable')}</p>
      ) : (
        <div className={styles.switchBlock}>
          <Switch
            aria-labelledby={id}
            checked={status?.enabled ?? false}
            disabled={isBusy}
            onCheckedChange={(isOn) => void (isOn ? enable() : disable())}
          />
          <b id={id}>{t('settings.smarterSearch.toggleLabel')}</b>
          <span>{t('settings.smarterSearch.toggleHelp', { model: status?.model ?? '' })}</span>
          <span>
            <SearchProgress {...search} />
          </span>
        </div>
      )}
      {Boolean(failure) && <FailureLine of={failure} otherwise="search.semantic.failed" />}
    </Section>
  );
}

function SearchProgress({ status, pull }: SemanticSearch) {
  const { t } = useTranslation();
  if (pull) {
    const { bytesDone = 0, bytesTotal = 0 } = pull;
    const label = t('settings.smarterSearch.downloading');
    return <LabelledProgress label={label} part={bytesTotal > 0 ? bytesDone / bytesTotal : null} />;
  }
  if (!status?.enabled || status.total === 0) return null;
  const { embedded, total, modelInstalled } = status;
  if (modelInstalled && embedded >= total) {
    return <span className={styles.ready}>{t('settings.smarterSearch.ready', { total })}</span>;
  }
  const label = t('settings.smarterSearch.improving', { embedded, total });
  return <LabelledProgress label={label} part={embedded / total} />;
}

/** `part` is null while nobody knows how much is to come. */
function LabelledProgress({ label, part }: { label: string; part: number | null }) {
  return (
    <span className={styles.progress}>
      {part === null ? label : `${label} · ${Math.round(part * 100)}%`}
      <Progress part={part ?? 0.05} label={label} />
    </span>
  );
}
