import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ModelId } from '../../shared/settings';
import { MODEL_CATALOG, WHISPER_TIERS } from '../../shared/speechModels';
import { invoke, subscribe } from '../data/bridge';
import { patchSettings, useSettings } from '../data/settings';
import { useAttempts } from '../data/useAttempts';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Section, Stamp } from '../parts/Section';
import { createOwnChanges } from './ownChanges';
import { type ModelDownload, SpeechModelList } from './SpeechModelList';
import styles from './words.module.css';

const MODELS = WHISPER_TIERS.map(({ id, tier }) => {
  const { label, approxBytes } = MODEL_CATALOG[id];
  return { id, tier, label, approxBytes };
});

const { tell, changes } = createOwnChanges();

export function WhisperModelPicker() {
  const { t } = useTranslation();
  const { whisperModel } = useSettings();
  const { value, error } = useLoaded(
    'speech models',
    async () =>
      new Set((await invoke('whisper:listInstalledModels', {})).models.map(({ id }) => id)),
    changes,
  );
  const { download, setDownload, failure } = useDownload();
  const choosing = useAttempts();
  const deleting = useAttempts();
  if (!value) return error ? <FailureLine of={error} /> : null;

  const use = async (id: ModelId) => {
    if (!value.has(id)) {
      setDownload({ id, doneBytes: 0, totalBytes: MODEL_CATALOG[id].approxBytes });
      await invoke('whisper:downloadModel', { id }).finally(() => setDownload(null));
    }
    await patchSettings({ whisperModel: id });
  };
  const remove = async (id: ModelId) => {
    await invoke('whisper:deleteModel', { id });
    tell();
  };
  return (
    <Section
      title={t('settings.transcription.modelTitle')}
      help={t('settings.transcription.modelHelp')}
    >
      <SpeechModelList
        models={MODELS}
        current={whisperModel}
        installed={value}
        installedText={t('settings.transcription.installed')}
        download={download}
        isBusy={choosing.isBusy || deleting.isBusy || download !== null}
        onUse={(id) => void choosing.attempt(() => use(id))}
        onDelete={(id) => void deleting.attempt(() => remove(id))}
      />
      {Boolean(deleting.failure) && <FailureLine of={deleting.failure} />}
      <Stamp of={choosing} />
      {Boolean(failure) && !choosing.failure && <FailureLine of={failure} />}
      <ErrorLog />
    </Section>
  );
}

/** The download that runs, whoever started it. */
function useDownload() {
  const [download, setDownload] = useState<ModelDownload<ModelId> | null>(null);
  const [failure, setFailure] = useState<string>();
  useEffect(
    () =>
      subscribe('whisper:modelDownloadProgress', ({ modelId, bytesDone, bytesTotal, finished }) => {
        setFailure(finished?.ok === false ? finished.error : undefined);
        if (finished) {
          setDownload(null);
          tell();
        } else setDownload({ id: modelId, doneBytes: bytesDone, totalBytes: bytesTotal });
      }),
    [],
  );
  return { download, setDownload, failure };
}

/** What the speech program said when it last failed. */
function ErrorLog() {
  const { t } = useTranslation();
  const { attempt, failure } = useAttempts();
  const [isMissing, setIsMissing] = useState(false);
  const reveal = async () => {
    const { revealed } = await invoke('whisper:revealLastErrorLog', {});
    setIsMissing(!revealed);
  };
  return (
    <div>
      <p className="field-help">
        {t('settings.transcription.crashHelp')}{' '}
        <button type="button" className={styles.link} onClick={() => void attempt(reveal)}>
          {t('settings.transcription.revealErrorLog')}
        </button>
      </p>
      {isMissing && (
        <p className="field-help" role="status">
          <span className="sentence">{t('settings.transcription.noCrashLog')}</span>
        </p>
      )}
      {Boolean(failure) && <FailureLine of={failure} />}
    </div>
  );
}
