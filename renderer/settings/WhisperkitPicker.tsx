import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { WhisperkitModelId } from '../../shared/settings';
import { DEFAULT_WHISPERKIT_MODEL, MIB } from '../../shared/speechModels';
import { invoke, subscribe } from '../data/bridge';
import { patchSettings, useSettings } from '../data/settings';
import { useAttempts } from '../data/useAttempts';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Section, Stamp } from '../parts/Section';
import { createOwnChanges } from './ownChanges';
import { type OfferedModel, SpeechModelList } from './SpeechModelList';
import styles from './WhisperkitPicker.module.css';

const MODELS: OfferedModel<WhisperkitModelId>[] = [
  { id: 'openai_whisper-small_216MB', label: 'Small', approxBytes: 216 * MIB, tier: 'basic' },
  {
    id: DEFAULT_WHISPERKIT_MODEL,
    label: 'Large v3 Turbo',
    approxBytes: 632 * MIB,
    tier: 'great',
  },
  {
    id: 'openai_whisper-large-v3-v20240930_turbo',
    label: 'Large v3 Turbo (full)',
    approxBytes: 1500 * MIB,
    tier: 'best',
  },
];

const { tell, changes } = createOwnChanges();

/** The models of the engine that only Macs have. */
export function WhisperkitPicker() {
  const { t } = useTranslation();
  const { whisperkitModel = DEFAULT_WHISPERKIT_MODEL } = useSettings();
  const { value, error } = useLoaded('whisperkit', () => invoke('whisperkit:status', {}), changes);
  const [download, setDownload] = useState<{ id: WhisperkitModelId; doneBytes: number } | null>(
    null,
  );
  const choosing = useAttempts();
  const deleting = useAttempts();
  useEffect(
    () =>
      subscribe('whisperkit:modelDownloadProgress', ({ modelId, bytesDone }) =>
        // The last report may come after the end, which has none of its own.
        setDownload((running) => running && { id: modelId, doneBytes: bytesDone }),
      ),
    [],
  );
  if (!value) return error ? <FailureLine of={error} /> : null;
  if (!value.installed) return <MissingProgram path={value.binaryPath} />;

  const installed = new Set(value.models);
  const use = async (id: WhisperkitModelId) => {
    if (!installed.has(id)) {
      setDownload({ id, doneBytes: 0 });
      await invoke('whisperkit:downloadModel', { id }).finally(() => setDownload(null));
      tell();
    }
    await patchSettings({ whisperkitModel: id });
  };
  const remove = async (id: WhisperkitModelId) => {
    await invoke('whisperkit:deleteModel', { id });
    tell();
  };
  const totalBytes = MODELS.find(({ id }) => id === download?.id)?.approxBytes ?? 0;
  return (
    <Section
      title={t('settings.transcription.whisperkitModelTitle')}
      help={t('settings.transcription.whisperkitModelHelp')}
    >
      <SpeechModelList
        models={MODELS}
        current={whisperkitModel}
        installed={installed}
        installedText={t('settings.transcription.cached')}
        download={download && { ...download, totalBytes }}
        isBusy={choosing.isBusy || deleting.isBusy}
        onUse={(id) => void choosing.attempt(() => use(id))}
        onDelete={(id) => void deleting.attempt(() => remove(id))}
      />
      {Boolean(deleting.failure) && <FailureLine of={deleting.failure} />}
      <Stamp of={choosing} />
    </Section>
  );
}

function MissingProgram({ path }: { path: string }) {
  const { t } = useTranslation();
  const isMac = navigator.platform.includes('Mac');
  const folder = path.slice(0, path.lastIndexOf('/'));
  const command = `brew install whisperkit-cli && mkdir -p "${folder}" && ln -sf "$(brew --prefix)/bin/whisperkit-cli" "${path}"`;
  return (
    <div className={styles.missing}>
      <b>{t('settings.transcription.whisperkitMissingTitle')}</b>
      <p>{t('settings.transcription.whisperkitMissingHelp')}</p>
      <pre>{isMac ? command : t('settings.transcription.whisperkitOnlyMac')}</pre>
      <p>
        {t('settings.transcription.whisperkitExpectedAt')} <code>{path}</code>
      </p>
    </div>
  );
}
