import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { type Pull, useModelPull } from '../data/useModelPull';
import { FailureLine } from '../parts/FailureLine';
import { DownloadProgress } from '../parts/ModelDownload';
import { Button } from '../ui/Button';
import { ErrorLine } from '../ui/messages';
import styles from './AiProviderSection.module.css';
import { RECOMMENDED_MODEL } from './providerChoice';
import { TextField } from './TextField';
import words from './words.module.css';

/** Has the server download a model. One that was started elsewhere shows here as well. */
export function ModelPull({ url }: { url?: string }) {
  const { t } = useTranslation();
  const [name, setName] = useState('');
  const [pull, setPull] = useModelPull();
  const isPulling = Boolean(pull && !pull.finished);

  const start = async () => {
    const model = name.trim();
    setPull({ name: model, status: 'starting' });
    await invoke('llm:ollamaPull', { name: model, url }).catch((failure) =>
      setPull({ name: model, status: 'error', finished: { ok: false, error: messageOf(failure) } }),
    );
  };
  return (
    <div>
      <TextField
        label={
          <>
            {t('settings.ai.pullModelPre')}{' '}
            <button type="button" className={words.link} onClick={() => setName(RECOMMENDED_MODEL)}>
              {RECOMMENDED_MODEL}
            </button>
            {t('settings.ai.pullModelPost')}
          </>
        }
        spellCheck={false}
        placeholder={RECOMMENDED_MODEL}
        value={name}
        onChange={setName}
        beside={
          <Button
            variant="neutral"
            size="sm"
            disabled={isPulling || !name.trim()}
            onClick={() => void start()}
          >
            <span className="sentence">
              {t(isPulling ? 'settings.ai.pulling' : 'settings.ai.pull')}
            </span>
          </Button>
        }
      />
      {pull && <PullState {...pull} />}
    </div>
  );
}

function PullState({ name, status, bytesDone = 0, bytesTotal = 0, finished }: Pull) {
  const { t } = useTranslation();
  if (finished?.ok === false) {
    const { error } = finished;
    if (codeOf(error)) return <FailureLine of={error} />;
    return <ErrorLine>{t('settings.ai.pullFailed', { error })}</ErrorLine>;
  }
  return (
    <div className={styles.pull}>
      <code>
        {name} · {status}
      </code>
      {!finished && bytesTotal > 0 && (
        <DownloadProgress doneBytes={bytesDone} totalBytes={bytesTotal} />
      )}
      {finished && (
        <span className={styles.isSet} role="status">
          {t('settings.ai.pullDone')}
        </span>
      )}
    </div>
  );
}
