import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { useLanguageModelDownload } from '../data/modelDownloads';
import { FailureLine } from '../parts/FailureLine';
import { DownloadFailure, DownloadProgress } from '../parts/ModelDownload';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Input, Label } from '../ui/fields';
import { Icon } from '../ui/Icon';
import { DEFAULT_OLLAMA_MODEL } from './answers';
import styles from './setup.module.css';

/** The language model on this computer: is its engine there, which model, and its download. */
export function LocalAi({
  model,
  onChangeModel,
  onPulling,
  onReady,
}: {
  model: string;
  onChangeModel: (model: string) => void;
  onPulling: (isPulling: boolean) => void;
  onReady: () => void;
}) {
  const { t } = useTranslation();
  const { engine, check } = useEngine();
  const name = model.trim();
  const isInstalled = engine.state === 'reachable' && engine.models.includes(name);
  const [download, startDownload] = useLanguageModelDownload(name);
  const isPulling = download.state === 'running';
  useEffect(() => onPulling(isPulling), [isPulling, onPulling]);
  const ready = useEffectEvent(onReady);
  useEffect(() => {
    if (download.state === 'done') ready();
  }, [download.state]);

  if (engine.state === 'checking') return <p className={styles.help}>{t('common.loading')}</p>;
  if (engine.state === 'unreachable') {
    return (
      <>
        <FailureLine of={engine.error} otherwise="setup.ollamaNotReachable" />
        <div className={styles.actions}>
          <Button onClick={check}>{t('setup.recheck')}</Button>
        </div>
      </>
    );
  }
  return (
    <>
      <p className={styles.readyLine}>
        <Icon name="check" />
        {t('setup.ollamaReachable')}
      </p>
      <div className={cn('field', styles.modelName)}>
        <Label htmlFor="setup-model">{t('setup.ollamaModelLabel')}</Label>
        <Input
          id="setup-model"
          value={model}
          placeholder={DEFAULT_OLLAMA_MODEL}
          spellCheck={false}
          disabled={isPulling}
          onChange={(event) => onChangeModel(event.target.value)}
        />
        {isInstalled && <p className="field-help">{t('setup.alreadyInstalled')}</p>}
      </div>
      {isPulling && <DownloadProgress {...download} />}
      {download.state === 'failed' && <DownloadFailure of={download.error} />}
      <div className={styles.actions}>
        <Button disabled={isPulling || !name} onClick={isInstalled ? onReady : startDownload}>
          {isPulling
            ? t('setup.pulling')
            : isInstalled
              ? t('common.continue')
              : t('setup.pullModel', { name })}
        </Button>
        {!isInstalled && !isPulling && (
          <Button variant="ghost" onClick={onReady}>
            {t('setup.ai.continueNoDownload')}
          </Button>
        )}
      </div>
    </>
  );
}

type Engine =
  | { state: 'checking' }
  | { state: 'reachable'; models: string[] }
  | { state: 'unreachable'; error?: string };

/** The main process starts the engine when it isn't running, so an answer can take some seconds. */
function useEngine(): { engine: Engine; check: () => void } {
  const [engine, setEngine] = useState<Engine>({ state: 'checking' });
  const check = useCallback(() => {
    setEngine({ state: 'checking' });
    invoke('llm:ollamaListModels', {}).then(
      ({ reachable, models, error }) =>
        setEngine(
          reachable
            ? { state: 'reachable', models: models.map(({ name }) => name) }
            : { state: 'unreachable', error },
        ),
      (failure) => setEngine({ state: 'unreachable', error: messageOf(failure) }),
    );
  }, []);
  useEffect(check, [check]);
  return { engine, check };
}
