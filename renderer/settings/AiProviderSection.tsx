import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelOutput } from '../../shared/contracts';
import { can } from '../../shared/editions';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { useAttempts } from '../data/useAttempts';
import { useLoaded } from '../data/useLoaded';
import { useAiStatus } from '../parts/AiStatus';
import { FailureLine } from '../parts/FailureLine';
import { Row, Section, Stamp } from '../parts/Section';
import { Button } from '../ui/Button';
import styles from './AiProviderSection.module.css';
import { CloudPanel } from './CloudPanel';
import { OllamaPanel } from './OllamaPanel';
import { OpenAiPanel } from './OpenAiPanel';
import { OptionCards } from './OptionCards';
import { createOwnChanges } from './ownChanges';
import { type LlmConfig, type ProviderChoice, providerChoice, toChanges } from './providerChoice';

const PROVIDERS = [
  { id: 'orbelo-cloud', texts: 'orbeloCloud' },
  { id: 'openai', texts: 'openai' },
  { id: 'ollama', texts: 'ollama' },
] as const;

const { tell, changes } = createOwnChanges();

/** Which language model reads the user's sessions. */
export function AiProviderSection() {
  const { t } = useTranslation();
  const { value: config, error } = useLoaded('llm', () => invoke('llm:getConfig', {}), changes);
  return (
    <Section id="ai-provider" title={t('settings.ai.title')}>
      {error && <FailureLine of={error} />}
      {config && <ProviderForm config={config} />}
    </Section>
  );
}

/** What is chosen here counts once it is saved. */
function ProviderForm({ config }: { config: LlmConfig }) {
  const { t } = useTranslation();
  const { refresh } = useAiStatus();
  const [choice, setChoice] = useState(() => providerChoice(config));
  const change = (changed: Partial<ProviderChoice>) =>
    setChoice((before) => ({ ...before, ...changed }));
  const saving = useAttempts();
  const [result, setResult] = useState<TestResult | 'testing' | null>(null);

  const store = (llm: Parameters<typeof invoke<'llm:setConfig'>>[1]) =>
    saving.attempt(async () => {
      await invoke('llm:setConfig', llm);
      setResult(null);
      tell();
      void refresh();
    });
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (await store(toChanges(choice))) change({ openaiApiKey: '' });
  };
  const { provider } = choice;
  const mayUseCloud =
    can('cloudAi') && (config.cloudTokenPresent || config.provider === 'orbelo-cloud');
  return (
    <form className={styles.form} onSubmit={save}>
      <OptionCards<ProviderChoice['provider']>
        label={t('settings.ai.title')}
        look="radio"
        value={provider}
        options={PROVIDERS.filter(({ id }) => id !== 'orbelo-cloud' || mayUseCloud).map(
          ({ id, texts }) => ({
            value: id,
            title: t(`settings.ai.${texts}.label`),
            blurb: t(`settings.ai.${texts}.blurb`),
          }),
        )}
        onChange={(next) => change({ provider: next })}
      />
      {provider === 'orbelo-cloud' && <CloudPanel hasAccount={config.cloudTokenPresent === true} />}
      {provider === 'openai' && (
        <OpenAiPanel
          config={config}
          choice={choice}
          isBusy={saving.isBusy}
          onChange={change}
          onClearKey={() => void store({ provider: config.provider, openaiApiKey: null })}
        />
      )}
      {provider === 'ollama' && <OllamaPanel choice={choice} onChange={change} />}
      <Actions isSaving={saving.isBusy} result={result} onResult={setResult}>
        <Stamp of={saving} />
      </Actions>
    </form>
  );
}

type TestResult = ChannelOutput<'llm:test'>;

function Actions({
  isSaving,
  result,
  onResult,
  children,
}: {
  isSaving: boolean;
  result: TestResult | 'testing' | null;
  onResult: (result: TestResult | 'testing') => void;
  children: React.ReactNode;
}) {
  const { t } = useTranslation();
  const isTesting = result === 'testing';
  /** Asks the model that is in force, whatever stands in the fields. */
  const test = async () => {
    onResult('testing');
    onResult(
      await invoke('llm:test', {}).catch((failure) => ({ ok: false, error: messageOf(failure) })),
    );
  };
  return (
    <>
      <Row>
        <Button type="submit" variant="primary" disabled={isSaving}>
          {t(isSaving ? 'common.saving' : 'common.save')}
        </Button>
        <Button variant="neutral" disabled={isTesting} onClick={() => void test()}>
          <span className="sentence">
            {t(isTesting ? 'settings.ai.testing' : 'settings.ai.test')}
          </span>
        </Button>
        {children}
      </Row>
      {result && result !== 'testing' && <TestAnswer result={result} onSolved={test} />}
    </>
  );
}

function TestAnswer({
  result: { ok, providerName, modelUsed, sample, error },
  onSolved,
}: {
  result: TestResult;
  onSolved: () => void;
}) {
  const { t } = useTranslation();
  if (!ok) {
    return (
      <div className={styles.refusal}>
        <FailureLine of={error} onSolved={onSolved} />
      </div>
    );
  }
  return (
    <div className={styles.answer} role="status">
      <p>
        {t('settings.ai.testOk')} · {providerName} / {modelUsed}
      </p>
      <p>"{sample}"</p>
    </div>
  );
}
