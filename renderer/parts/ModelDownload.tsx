import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { MIB, MODEL_CATALOG } from '../../shared/speechModels';
import { invoke, subscribe } from '../data/bridge';
import { formatMegabytes, formatNumber } from '../data/format';
import {
  type Download,
  useLanguageModelDownload,
  useSpeechModelDownload,
} from '../data/modelDownloads';
import { type Changes, nothing } from '../data/sessionsBus';
import { useSettings } from '../data/settings';
import { useLoaded } from '../data/useLoaded';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Progress } from '../ui/messages';
import { FailureSentence } from './FailureSentence';
import styles from './ModelDownload.module.css';

/**
 * Around whatever needs the transcription model, such as the button that transcribes: while the model
 * is missing, its download stands there instead.
 */
export function NeedsSpeechModel({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  const { whisperModel, transcriptionBackend } = useSettings();
  const { value } = useLoaded(
    'speech models',
    () => invoke('whisper:listInstalledModels', {}),
    whenModelCame,
  );
  const isThere = !value || value.models.some(({ id }) => id === whisperModel);
  if (isThere || transcriptionBackend === 'whisperkit') return children;
  return (
    <div className={styles.missing}>
      <p>{t('failure.speechModelMissing')}</p>
      <SpeechModelDownload />
    </div>
  );
}

const whenModelCame: Changes = (readAgain) =>
  subscribe('whisper:modelDownloadProgress', ({ finished }) => {
    if (finished?.ok) readAgain();
  });

/** The button that fetches the transcription model of the settings, and then how far it is. */
export function SpeechModelDownload({ onReady }: { onReady?: () => void }) {
  const { t } = useTranslation();
  const { whisperModel } = useSettings();
  const [download, start] = useSpeechModelDownload(whisperModel);
  const size = Math.round(MODEL_CATALOG[whisperModel].approxBytes / MIB);
  return (
    <ModelDownload download={download} onStart={start} onReady={onReady}>
      {t('setup.whisper.download', { size })}
    </ModelDownload>
  );
}

/** The same for the language model that the local server is asked for. */
export function LanguageModelDownload({ onReady }: { onReady?: () => void }) {
  const { value } = useLoaded('llm', () => invoke('llm:getConfig', {}), nothing);
  if (value?.provider !== 'ollama' || !value.ollamaModel) return null;
  return <NamedModelDownload name={value.ollamaModel} url={value.ollamaUrl} onReady={onReady} />;
}

function NamedModelDownload({
  name,
  url,
  onReady,
}: {
  name: string;
  url?: string;
  onReady?: () => void;
}) {
  const { t } = useTranslation();
  const [download, start] = useLanguageModelDownload(name, url);
  return (
    <ModelDownload download={download} onStart={start} onReady={onReady}>
      {t('setup.pullModel', { name })}
    </ModelDownload>
  );
}

function ModelDownload({
  download,
  onStart,
  onReady,
  children,
}: {
  download: Download;
  onStart: () => void;
  onReady?: () => void;
  children: ReactNode;
}) {
  // Several places may offer the same download: only the one that was used goes on from there.
  const isAsked = useRef(false);
  const ready = useEffectEvent(() => isAsked.current && onReady?.());
  useEffect(() => {
    if (download.state === 'done') ready();
  }, [download.state]);
  const start = () => {
    isAsked.current = true;
    onStart();
  };

  if (download.state === 'done') return null;
  if (download.state === 'running') return <DownloadProgress {...download} />;
  return (
    <>
      {download.state === 'failed' && <DownloadFailure of={download.error} />}
      <Button className={styles.action} variant="neutral" size="sm" onClick={start}>
        {children}
      </Button>
    </>
  );
}

export function DownloadFailure({ of: failure }: { of: unknown }) {
  return <FailureSentence of={failure} otherwise="cuda.failed" />;
}

export function DownloadProgress({
  doneBytes,
  totalBytes,
  status,
}: Omit<Extract<Download, { state: 'running' }>, 'state'>) {
  const { t } = useTranslation();
  const isMeasured = totalBytes > 0;
  const part = isMeasured ? Math.min(1, doneBytes / totalBytes) : 1;
  return (
    <div className={cn(styles.progress, !isMeasured && styles.unmeasured)}>
      <Progress part={part} label={t('setup.pulling')} />
      <p>
        <span>
          {isMeasured
            ? `${formatNumber(doneBytes / MIB, 1)} / ${formatMegabytes(totalBytes, 0)}`
            : (status ?? t('setup.pulling'))}
        </span>
        {isMeasured && <span>{(part * 100).toFixed(0)}%</span>}
      </p>
    </div>
  );
}
