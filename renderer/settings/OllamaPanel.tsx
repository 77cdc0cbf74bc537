import { useTranslation } from 'react-i18next';
import type { ChannelOutput } from '../../shared/contracts';
import { invoke, subscribe } from '../data/bridge';
import { formatNumber } from '../data/format';
import type { Changes } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { CheckBlock } from './CheckBlock';
import { Choice } from './Choice';
import { ModelPull } from './ModelPull';
import { type ProviderChoice, RECOMMENDED_MODEL } from './providerChoice';
import { TextField } from './TextField';

const DEFAULT_OLLAMA_URL = 'http://127.0.0.1:11434';
const LIGHTER_MODEL = 'qwen3:4b-instruct-2507';

const whenModelCame: Changes = (readAgain) =>
  subscribe('llm:ollamaPullProgress', ({ finished }) => {
    if (finished) readAgain();
  });

/** The model server on this computer, or on another one of the user's. */
export function OllamaPanel({
  choice: { ollamaUrl, ollamaModel, ollamaThinking },
  onChange,
}: {
  choice: ProviderChoice;
  onChange: (changed: Partial<ProviderChoice>) => void;
}) {
  const { t } = useTranslation();
  const url = ollamaUrl.trim() || undefined;
  const { value: server } = useLoaded(
    `models of ${url}`,
    () => invoke('llm:ollamaListModels', { url }),
    whenModelCame,
  );
  return (
    <>
      <TextField
        label={t('settings.ai.serverUrl')}
        spellCheck={false}
        placeholder={DEFAULT_OLLAMA_URL}
        value={ollamaUrl}
        onChange={(text) => onChange({ ollamaUrl: text })}
      />
      <div className="field">
        <span data-slot="label">{t('settings.ai.model')}</span>
        {server ? (
          <Models
            server={server}
            model={ollamaModel}
            onChange={(next) => onChange({ ollamaModel: next })}
          />
        ) : (
          <p className="field-help page-loading">{t('common.loading')}</p>
        )}
        <p className="field-help">
          {t('settings.ai.tipIntro')} <b>{RECOMMENDED_MODEL}</b> {t('settings.ai.tipGemma')}{' '}
          <b>{LIGHTER_MODEL}</b> {t('settings.ai.tipQwen')}
        </p>
      </div>
      <CheckBlock
        label={t('settings.ai.thinking.label')}
        help={t('settings.ai.thinking.blurb')}
        checked={ollamaThinking}
        onChange={(next) => onChange({ ollamaThinking: next })}
      />
      {server?.reachable && <ModelPull url={url} />}
    </>
  );
}

function Models({
  server: { reachable, models, error },
  model,
  onChange,
}: {
  server: ChannelOutput<'llm:ollamaListModels'>;
  model: string;
  onChange: (model: string) => void;
}) {
  const { t } = useTranslation();
  if (!reachable) return <FailureLine of={error ?? ''} otherwise="settings.ai.cannotReach" />;
  if (models.length === 0) {
    return (
      <p className="field-help">
        {t('settings.ai.reachableNoModelsPre')} <code>{RECOMMENDED_MODEL}</code>{' '}
        {t('settings.ai.reachableNoModelsPost')}
      </p>
    );
  }
  const isListed = !model || models.some(({ name }) => name === model);
  return (
    <Choice
      isWide
      label={t('settings.ai.model')}
      value={model}
      options={[
        ['', t('settings.ai.useServerDefault')],
        ...(isListed ? [] : [[model, model] as const]),
        ...models.map(({ name, sizeBytes }) => {
          const facts = [
            name,
            sizeBytes && `${formatNumber(sizeBytes / 1024 ** 3, 2)} GB`,
            name === RECOMMENDED_MODEL && t('settings.ai.recommended'),
          ];
          return [name, facts.filter(Boolean).join(' · ')] as const;
        }),
      ]}
      onChange={onChange}
    />
  );
}
