import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can } from '../../shared/editions';
import { invoke } from '../data/bridge';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import { LocalAi } from './LocalAi';
import { Step } from './Step';
import styles from './setup.module.css';

export function AiStep({
  model,
  onChangeModel,
  onBack,
  onLocal,
  onCloud,
  onSkip,
}: {
  /** The name of the model on this computer, as typed. */
  model: string;
  onChangeModel: (model: string) => void;
  onBack: () => void;
  onLocal: () => void;
  onCloud: () => void;
  onSkip: () => void;
}) {
  const { t } = useTranslation();
  const [choice, setChoice] = useState<'local' | 'cloud'>('local');
  /** Without one there is nothing to do about Orbelo Cloud here. */
  const [hasAccount, setHasAccount] = useState(false);
  const [isPulling, setIsPulling] = useState(false);

  useEffect(() => {
    if (!can('cloudAi')) return;
    invoke('llm:getConfig', {}).then(
      ({ cloudTokenPresent }) => {
        if (!cloudTokenPresent) return;
        setHasAccount(true);
        setChoice('cloud');
      },
      () => {}, // Counts as no account.
    );
  }, []);

  return (
    <Step title={t('setup.ai.title')} help={t('setup.ai.help')}>
      <fieldset className={styles.optionCards} aria-label={t('setup.ai.title')}>
        <OptionCard
          icon="cpu"
          title={t('setup.ai.localCard')}
          text={t('setup.ai.localBlurb')}
          isChosen={choice === 'local'}
          onChoose={() => setChoice('local')}
        />
        {hasAccount && (
          <OptionCard
            icon="sparkles"
            title={t('setup.ai.cloudCard')}
            text={t('setup.ai.cloudBlurbReady')}
            isChosen={choice === 'cloud'}
            onChoose={() => setChoice('cloud')}
          />
        )}
      </fieldset>

      {/* Out of sight it goes on downloading. */}
      <div hidden={choice !== 'local'}>
        <LocalAi
          model={model}
          onChangeModel={onChangeModel}
          onPulling={setIsPulling}
          onReady={onLocal}
        />
      </div>
      {choice === 'cloud' && (
        <div>
          <p className={styles.readyLine}>
            <Icon name="check" />
            {t('settings.ai.orbeloCloud.readyTitle')}
          </p>
          <div className={styles.actions}>
            <Button onClick={onCloud}>{t('setup.studyAi.cloudTitle')}</Button>
          </div>
        </div>
      )}

      <div className={styles.foot}>
        <Button variant="ghost" size="sm" disabled={isPulling} onClick={onBack}>
          <Icon name="chevron-left" />
          {t('common.back')}
        </Button>
        <Button variant="ghost" size="sm" onClick={onSkip}>
          {t('setup.skipForNow')}
        </Button>
      </div>
    </Step>
  );
}

function OptionCard({
  icon,
  title,
  text,
  isChosen,
  onChoose,
}: {
  icon: IconName;
  title: string;
  text: string;
  isChosen: boolean;
  onChoose: () => void;
}) {
  return (
    <label className={styles.optionCard}>
      <input
        type="radio"
        name="setup-ai"
        className="visually-hidden"
        checked={isChosen}
        onChange={onChoose}
      />
      <Icon name={icon} />
      <span>
        <b>{title}</b>
        <small>{text}</small>
      </span>
    </label>
  );
}
