import { useTranslation } from 'react-i18next';
import type { ModelTier } from '../../shared/speechModels';
import { formatMegabytes } from '../data/format';
import { DownloadProgress } from '../parts/ModelDownload';
import { Button } from '../ui/Button';
import styles from './SpeechModelList.module.css';

export interface OfferedModel<Id extends string> {
  id: Id;
  tier: ModelTier;
  label: string;
  approxBytes: number;
}

export interface ModelDownload<Id extends string> {
  id: Id;
  doneBytes: number;
  totalBytes: number;
}

/** The speech models to choose from. Choosing one that is missing downloads it first. */
export function SpeechModelList<Id extends string>({
  models,
  current,
  installed,
  installedText,
  download,
  isBusy,
  onUse,
  onDelete,
}: {
  models: readonly OfferedModel<Id>[];
  current: Id;
  installed: ReadonlySet<Id>;
  installedText: string;
  download: ModelDownload<Id> | null;
  isBusy: boolean;
  onUse: (id: Id) => void;
  onDelete: (id: Id) => void;
}) {
  const { t } = useTranslation();
  return (
    <ul className={styles.models}>
      {models.map(({ id, tier, label, approxBytes }) => {
        const isCurrent = id === current;
        const isInstalled = installed.has(id);
        const name = t(`model.tier.${tier}`);
        const use = t(
          isInstalled ? 'settings.transcription.use' : 'settings.transcription.downloadAndUse',
        );
        return (
          <li key={id} aria-current={isCurrent || undefined}>
            <div>
              <b>{name}</b>{' '}
              <code>
                {label} · ~{formatMegabytes(approxBytes, 0)}
              </code>
              <p>{t(`model.blurb.${tier}`)}</p>
            </div>
            <div className={styles.tools}>
              {isCurrent ? (
                <em>{t('settings.transcription.current')}</em>
              ) : (
                isInstalled && <span className="field-help">{installedText}</span>
              )}
              {isInstalled && !isCurrent && (
                <Button
                  variant="ghost"
                  size="xs"
                  className={styles.delete}
                  disabled={isBusy}
                  aria-label={`${t('common.delete')}: ${name}`}
                  onClick={() => onDelete(id)}
                >
                  {t('common.delete')}
                </Button>
              )}
              {(!isCurrent || !isInstalled) && (
                <Button
                  variant="neutral"
                  size="xs"
                  disabled={isBusy}
                  aria-label={`${use}: ${name}`}
                  onClick={() => onUse(id)}
                >
                  {use}
                </Button>
              )}
            </div>
            {download?.id === id && (
              <div className={styles.download}>
                <DownloadProgress {...download} />
              </div>
            )}
          </li>
        );
      })}
    </ul>
  );
}
