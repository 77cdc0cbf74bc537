import { useTranslation } from 'react-i18next';
import { Button } from '../ui/Button';
import styles from './AiProviderSection.module.css';
import type { LlmConfig, ProviderChoice } from './providerChoice';
import { TextField } from './TextField';

/** A server that speaks OpenAI's protocol, reached with the user's own key. */
export function OpenAiPanel({
  config: { openaiKeySet, secureStorageAvailable },
  choice,
  isBusy,
  onChange,
  onClearKey,
}: {
  config: LlmConfig;
  choice: ProviderChoice;
  isBusy: boolean;
  onChange: (changed: Partial<ProviderChoice>) => void;
  onClearKey: () => void;
}) {
  const { t } = useTranslation();
  return (
    <>
      <div>
        <TextField
          label={
            <>
              {t('settings.ai.apiKey')}{' '}
              {openaiKeySet && <span className={styles.isSet}>{t('settings.ai.apiKeySet')}</span>}
            </>
          }
          type="password"
          autoComplete="off"
          placeholder={openaiKeySet ? t('settings.ai.apiKeyKeepPlaceholder') : 'sk-…'}
          value={choice.openaiApiKey}
          onChange={(openaiApiKey) => onChange({ openaiApiKey })}
          beside={
            openaiKeySet && (
              <Button variant="danger" size="sm" disabled={isBusy} onClick={onClearKey}>
                <span className="sentence">{t('settings.ai.clearKey')}</span>
              </Button>
            )
          }
        />
        {!secureStorageAvailable && (
          <p className={styles.warning}>{t('settings.ai.secureStorageUnavailable')}</p>
        )}
      </div>
      <TextField
        label={t('settings.ai.baseUrl')}
        spellCheck={false}
        placeholder="https://api.openai.com/v1"
        value={choice.openaiBaseUrl}
        onChange={(text) => onChange({ openaiBaseUrl: text })}
      />
      <TextField
        label={t('settings.ai.modelOptional')}
        spellCheck={false}
        placeholder="gpt-4o-mini (default)"
        value={choice.openaiModel}
        onChange={(text) => onChange({ openaiModel: text })}
      />
    </>
  );
}
