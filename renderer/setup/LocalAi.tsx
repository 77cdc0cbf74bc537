import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EventPayload } from '../../shared/events';
import { messageOf } from '../../shared/messageOf';
import { invoke, subscribe } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Input, Label } from '../ui/fields';
import { Icon } from '../ui/Icon';
import { Progress } from '../ui/messages';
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
  const { pull, isPulling, startPull } = useModelPull(name, onReady);
  useEffect(() => onPulling(isPulling), [isPulling, onPulling]);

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
      {isPulling && pull && <PullProgress {...pull} />}
      {pull?.finished?.ok === false && pull.name === name && (
        <FailureLine of={pull.finished.error} />
      )}
      <div className={styles.actions}>
        <Button disabled={isPulling || !name} onClick={isInstalled ? onReady : startPull}>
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

type Pull = EventPayload<'llm:ollamaPullProgress'>;

function useModelPull(name: string, onPulled: () => void) {
  const [pull, setPull] = useState<Pull | null>(null);
  const [isPulling, setIsPulling] = useState(false);
  const stopListening = useRef<(() => void) | null>(null);
  const isGone = useRef(false);
  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
      stopListening.current?.();
    };
  }, []);

  const startPull = async () => {
    setIsPulling(true);
    setPull({ name, status: 'starting' });
    stopListening.current = subscribe('llm:ollamaPullProgress', (progress) => {
      if (progress.name === name) setPull(progress);
    });
    const answer = await invoke('llm:ollamaPull', { name }).catch((failure) => ({
      ok: false,
      error: messageOf(failure),
    }));
    stopListening.current();
    // The user may have finished without it meanwhile.
    if (isGone.current) return;
    setIsPulling(false);
    if (answer.ok) return onPulled();
    const error = answer.error ?? '';
    setPull({ name, status: 'error', finished: { ok: false, error } });
  };
  return { pull, isPulling, startPull };
}

function PullProgress({ status, bytesDone = 0, bytesTotal = 0 }: Pull) {
  const { t } = useTranslation();
  const part = bytesTotal > 0 ? Math.min(1, bytesDone / bytesTotal) : null;
  return (
    <div className={cn(styles.download, part === null && styles.unmeasured)}>
      <Progress part={part ?? 1} label={t('setup.pulling')} />
      <p>{part === null ? status : `${status} · ${(part * 100).toFixed(0)}%`}</p>
    </div>
  );
}
