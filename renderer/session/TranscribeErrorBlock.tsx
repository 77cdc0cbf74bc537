import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { ModelId } from '../../shared/settings';
import { MODEL_CATALOG } from '../../shared/speechModels';
import { patchSettings, useSettings } from '../data/settings';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import type { SessionPageState } from './page';
import styles from './TranscriptionBar.module.css';

/** A model that needs less memory than the one that had too little. */
export function lighterModel(model: ModelId): 'large-v3-turbo-q5_0' | 'small-q5_1' {
  const sizeOf = (id: ModelId) => MODEL_CATALOG[id].approxBytes;
  return sizeOf(model) > sizeOf('large-v3-turbo-q5_0') ? 'large-v3-turbo-q5_0' : 'small-q5_1';
}

/** Why nothing was transcribed. Where the memory was too small, a lighter model is one click away. */
export function TranscribeErrorBlock({
  art: { transcribeError, setTranscribeError },
  onRetry,
}: {
  art: SessionPageState;
  onRetry: () => unknown;
}) {
  const { t } = useTranslation();
  const { whisperModel } = useSettings();
  if (!transcribeError) return null;
  const code = codeOf(transcribeError);
  if (code === 'cancelled') {
    return (
      <p className={styles.stopped} role="status">
        <span className="sentence">{t('session.transcribe.stopped')}</span>
      </p>
    );
  }
  if (code === 'speech-model-missing') return null; // its download stands above
  if (code !== 'out-of-memory') return <FailureLine of={transcribeError} onSolved={onRetry} />;

  const lighter = lighterModel(whisperModel);
  const { tier = 'basic' } = MODEL_CATALOG[lighter];
  const switchAndRetry = async () => {
    try {
      await patchSettings({ whisperModel: lighter });
    } catch (error) {
      return setTranscribeError(messageOf(error));
    }
    await onRetry();
  };
  return (
    <div className={styles.memory}>
      <FailureLine of={transcribeError} />
      <p>{t('session.transcribeError.oomBody')}</p>
      <Button variant="neutral" size="sm" onClick={() => void switchAndRetry()}>
        {t('session.transcribeError.switchAndRetry', { model: t(`model.tier.${tier}`) })}
      </Button>
      <small>
        <span className="sentence">{t('session.transcribeError.pickAnother')}</span>
      </small>
    </div>
  );
}
