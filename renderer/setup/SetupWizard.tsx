import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { defaultSettings } from '../../shared/choices';
import { messageOf } from '../../shared/messageOf';
import type { Space } from '../../shared/session';
import type { LanguageCode, ModelId, Settings, UiLanguage } from '../../shared/settings';
import { MIB, MODEL_CATALOG } from '../../shared/speechModels';
import { invoke } from '../data/bridge';
import { applyUiLanguage } from '../data/i18n';
import { useSpeechModelDownload } from '../data/modelDownloads';
import { writeActiveSpace } from '../data/space';
import { BrandWordmark } from '../parts/Brand';
import { FailureLine } from '../parts/FailureLine';
import { cn } from '../ui/cn';
import { AiStep } from './AiStep';
import {
  DEFAULT_OLLAMA_MODEL,
  SETUP_MODEL,
  type SpokenLanguages,
  settingsFrom,
  suggestUiLanguage,
  toggleLanguage,
  USE_CASES,
  type UseCase,
} from './answers';
import { LanguageStep } from './LanguageStep';
import styles from './setup.module.css';
import { UsecaseStep } from './UsecaseStep';
import { WhisperStep } from './WhisperStep';

type StepName = 'usecase' | 'languages' | 'whisper' | 'ai' | 'done';

interface SetupWizardProps {
  onDone: (settings: Settings, landingSpace?: Space) => void;
}

/** What a new user sees in place of the shell. Nothing is saved before its end. */
export function SetupWizard({ onDone }: SetupWizardProps) {
  const { t } = useTranslation();
  const computer = useComputer();
  if (!computer) {
    return (
      <div className="boot">
        <p>{t('common.loading')}</p>
      </div>
    );
  }
  return <Wizard {...computer} onDone={onDone} />;
}

interface Computer {
  languages: LanguageCode[];
  installedModels: ReadonlySet<ModelId>;
}

/** What this computer suggests. An answer that fails must not keep a new user out. */
function useComputer(): Computer | null {
  const [computer, setComputer] = useState<Computer | null>(null);
  useEffect(() => {
    void (async () => {
      const [{ languages }, { models }] = await Promise.all([
        invoke('locale:suggest', {}).catch(() => ({ languages: ['en' as const] })),
        invoke('whisper:listInstalledModels', {}).catch(() => ({ models: [] })),
      ]);
      await applyUiLanguage(suggestUiLanguage(languages));
      setComputer({ languages, installedModels: new Set(models.map(({ id }) => id)) });
    })();
  }, []);
  return computer;
}

function Wizard({ languages, installedModels, onDone }: Computer & SetupWizardProps) {
  const { t } = useTranslation();
  const [step, setStep] = useState<StepName>('usecase');
  const [useCase, setUseCase] = useState<UseCase>('meetings');
  const [spoken, setSpoken] = useState<SpokenLanguages>({
    selected: languages,
    primary: languages[0] ?? 'en',
  });
  const [uiLanguage, setUiLanguage] = useState<UiLanguage>(suggestUiLanguage(languages));
  const [model, setModel] = useState(DEFAULT_OLLAMA_MODEL);
  const [saveError, setSaveError] = useState<string | null>(null);
  const isSaving = useRef(false);
  const [download, startDownload] = useSpeechModelDownload(SETUP_MODEL);
  // Whoever skipped the wait is further on already.
  useEffect(() => {
    if (download.state === 'done') setStep((now) => (now === 'whisper' ? 'ai' : now));
  }, [download.state]);

  const finish = async (llm: Settings['llm']) => {
    const { selected, primary } = spoken;
    if (!primary || isSaving.current) return;
    isSaving.current = true;
    setSaveError(null);
    const { landing } = USE_CASES[useCase];
    if (landing) writeActiveSpace(landing);
    try {
      const saved = await invoke(
        'settings:set',
        settingsFrom({ useCase, primary, selected, uiLanguage, llm }),
      );
      setStep('done');
      onDone(saved, landing);
    } catch (failure) {
      setSaveError(messageOf(failure));
    } finally {
      isSaving.current = false;
    }
  };

  const study = useCase === 'study';
  return (
    <main className={styles.wizard}>
      <div className={cn('margin-line', styles.page)}>
        <BrandWordmark brand={study ? 'brivana' : 'orbelo'} />
        <h1>{t(study ? 'setup.welcomeTitleStudy' : 'setup.welcomeTitle')}</h1>
        <p className={styles.subtitle}>
          {t(study ? 'setup.welcomeSubtitleStudy' : 'setup.welcomeSubtitle')}
        </p>
        {step === 'usecase' && (
          <UsecaseStep
            onPick={(picked) => {
              setUseCase(picked);
              setStep('languages');
            }}
          />
        )}
        {step === 'languages' && (
          <LanguageStep
            {...spoken}
            uiLang={uiLanguage}
            onChangeUiLang={(language) => {
              setUiLanguage(language);
              applyUiLanguage(language);
            }}
            onToggle={(code) => setSpoken(toggleLanguage(spoken, code))}
            onSetPrimary={(primary) => setSpoken({ ...spoken, primary })}
            onNext={() => setStep('whisper')}
          />
        )}
        {step === 'whisper' && (
          <WhisperStep
            sizeMB={Math.round(MODEL_CATALOG[SETUP_MODEL].approxBytes / MIB)}
            download={installedModels.has(SETUP_MODEL) ? { state: 'done' } : download}
            onDownload={startDownload}
            onSkip={() => setStep('ai')}
            onContinue={() => setStep('ai')}
          />
        )}
        {step === 'ai' && (
          <AiStep
            model={model}
            onChangeModel={setModel}
            onBack={() => setStep('whisper')}
            onLocal={() =>
              finish({ ...defaultSettings().llm, provider: 'ollama', ollamaModel: model.trim() })
            }
            onCloud={() => finish({ provider: 'orbelo-cloud' })}
            onSkip={() => finish({ provider: 'mock' })}
          />
        )}
        {saveError && <FailureLine of={saveError} />}
      </div>
    </main>
  );
}
