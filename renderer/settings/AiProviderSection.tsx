import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelOutput } from '../../shared/contracts';
import { can } from '../../shared/editions';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { useAiStatus } from '../parts/AiStatus';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Input, Label } from '../ui/fields';
import { Choice } from './Choice';
import { Section } from './Section';

type LlmConfig = ChannelOutput<'llm:getConfig'>;

/** Which language model answers. */
export function AiProviderSection() {
  const { t } = useTranslation();
  const { value: config, error } = useLoaded('llm', () => invoke('llm:getConfig', {}), nothing);
  return (
    <Section title={t('settings.ai.title')}>
      {error && <FailureLine of={error} />}
      {config && <ProviderForm config={config} />}
    </Section>
  );
}

type Outcome = { ok: true; text: string } | { ok: false; text: string };

function ProviderForm({ config }: { config: LlmConfig }) {
  const { t } = useTranslation();
  const { refresh } = useAiStatus();
  const [provider, setProvider] = useState(config.provider === 'mock' ? 'ollama' : config.provider);
  const [url, setUrl] = useState({
    ollama: config.ollamaUrl ?? '',
    openai: config.openaiBaseUrl ?? '',
  });
  const [model, setModel] = useState({
    ollama: config.ollamaModel ?? '',
    openai: config.openaiModel ?? '',
  });
  const [key, setKey] = useState('');
  const [busy, setBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);

  /** Saved first, because the test asks the provider that is in force. */
  const saveAndTest = async (event?: FormEvent) => {
    event?.preventDefault();
    setBusy(true);
    setOutcome(null);
    try {
      await invoke('llm:setConfig', {
        provider,
        // An emptied field goes back to the default.
        ollamaUrl: url.ollama.trim() || null,
        ollamaModel: model.ollama.trim() || null,
        openaiBaseUrl: url.openai.trim() || null,
        openaiModel: model.openai.trim() || null,
        ...(key && { openaiApiKey: key }),
      });
      setKey('');
      void refresh();
      const test = await invoke('llm:test', {});
      const text = test.ok
        ? [t('settings.ai.testOk'), test.modelUsed].filter(Boolean).join(' · ')
        : (test.error ?? '');
      setOutcome({ ok: test.ok, text });
    } catch (failure) {
      setOutcome({ ok: false, text: messageOf(failure) });
    } finally {
      setBusy(false);
    }
  };

  return (
    <form className="settings-form" onSubmit={saveAndTest}>
      <Choice
        label={t('settings.ai.title')}
        value={provider}
        options={[
          ['ollama', t('settings.ai.ollama.label')],
          ['openai', t('settings.ai.openai.label')],
          ...(can('cloudAi') && (config.cloudTokenPresent || config.provider === 'orbelo-cloud')
            ? [['orbelo-cloud', t('settings.ai.orbeloCloud.label')] as const]
            : []),
        ]}
        onChange={setProvider}
      />
      {provider === 'openai' && (
        <TextField
          label={t('settings.ai.apiKey')}
          type="password"
          placeholder={config.openaiKeySet ? t('settings.ai.apiKeyKeepPlaceholder') : undefined}
          value={key}
          onChange={setKey}
        />
      )}
      {provider !== 'orbelo-cloud' && (
        <>
          <TextField
            label={t(provider === 'ollama' ? 'settings.ai.serverUrl' : 'settings.ai.baseUrl')}
            value={url[provider]}
            onChange={(next) => setUrl({ ...url, [provider]: next })}
          />
          <TextField
            label={t(provider === 'ollama' ? 'settings.ai.model' : 'settings.ai.modelOptional')}
            value={model[provider]}
            onChange={(next) => setModel({ ...model, [provider]: next })}
          />
        </>
      )}
      <div className="settings-actions">
        <Button type="submit" size="sm" disabled={busy}>
          {t(busy ? 'common.saving' : 'common.save')}
        </Button>
        {outcome?.ok && (
          <span className="status status-success" role="status">
            {outcome.text}
          </span>
        )}
      </div>
      {outcome?.ok === false && <FailureLine of={outcome.text} onSolved={saveAndTest} />}
    </form>
  );
}

function TextField({
  label,
  onChange,
  ...input
}: {
  label: string;
  value: string;
  type?: string;
  placeholder?: string;
  onChange: (value: string) => void;
}) {
  const id = useId();
  return (
    <div className="field">
      <Label htmlFor={id}>{label}</Label>
      <Input id={id} {...input} onChange={(event) => onChange(event.target.value)} />
    </div>
  );
}
