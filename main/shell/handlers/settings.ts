import { platform } from '../../../platform';
import { ALL_LANGUAGES, type LanguageCode, type Settings } from '../../../shared/settings';
import {
  llmConfigForWindow,
  pushLlmConfigToWorker,
  setLlmConfig,
  testLlm,
} from '../../ai/llmConfig';
import { listOllamaModels, pullOllamaModel } from '../../ai/ollamaModels';
import { resolveLlmConfig } from '../../ai/resolvedLlmConfig';
import {
  applyDictionaryToSession,
  suggestDictionaryCorrections,
} from '../../ai/transcriptCorrections';
import { done, registerHandler } from '../../core/ipc';
import { getSettings, setSettingsFromWindow, settingsForWindow } from '../../core/settings';
import { applyGlobalRecordShortcut } from '../../recording/quickRecord';
import {
  addAlias,
  addEntry,
  getDictionary,
  removeEntry,
  updateEntry,
} from '../../store/dictionary';
import { resolveUiLanguage, setMainLanguage } from '../i18n';
import { installAppMenu } from '../menu';

export function registerSettingsHandlers(): void {
  registerHandler('settings:get', async () => settingsForWindow(await getSettings()));
  registerHandler('settings:set', async (input) => {
    const saved = await setSettingsFromWindow(input);
    await applySettings(saved);
    return settingsForWindow(saved);
  });
  registerHandler('locale:suggest', () => ({
    languages: suggestedLanguages(platform.app.preferredLanguages()),
  }));

  registerHandler('dictionary:list', () => getDictionary());
  registerHandler('dictionary:add', async (input) => ({ entry: await addEntry(input) }));
  registerHandler('dictionary:update', async ({ id, ...patch }) => ({
    entry: await updateEntry(id, patch),
  }));
  registerHandler('dictionary:remove', async ({ id }) => {
    await removeEntry(id);
    return done;
  });
  registerHandler('dictionary:addAlias', async ({ term, alias }) => ({
    entry: await addAlias(term, alias),
  }));
  registerHandler('dictionary:applyToSession', ({ sessionId }) =>
    applyDictionaryToSession(sessionId),
  );
  registerHandler('dictionary:suggestCorrections', async ({ sessionId }) => ({
    suggestions: await suggestDictionaryCorrections(sessionId),
  }));

  registerHandler('ai:status', async () => {
    const { provider } = await resolveLlmConfig();
    return { configured: provider !== 'mock', provider };
  });
  registerHandler('llm:getConfig', () => llmConfigForWindow());
  registerHandler('llm:setConfig', async (changes) => {
    await setLlmConfig(changes);
    await pushLlmConfigToWorker();
    // Not always the one that was chosen: an edition may lack it.
    return { providerName: (await resolveLlmConfig()).provider };
  });
  registerHandler('llm:test', () => testLlm());
  registerHandler('llm:ollamaListModels', ({ url }) => listOllamaModels(url));
  registerHandler('llm:ollamaPull', ({ name, url }) => pullOllamaModel(name, url));
}

/** What is already under way takes up the new settings at once. */
async function applySettings(settings: Settings): Promise<void> {
  await applyGlobalRecordShortcut(settings.globalRecordShortcut);
  setMainLanguage(resolveUiLanguage(settings));
  installAppMenu();
  await pushLlmConfigToWorker().catch((error) =>
    console.error(`[settings:set] pushLlmConfigToWorker failed: ${error}`),
  );
}

/** The languages a user probably meets in, from those of the system. English is always among them. */
function suggestedLanguages(preferred: string[]): LanguageCode[] {
  const codes = preferred.map((tag) => {
    const code = tag.toLowerCase().split(/[-_]/)[0];
    return code === 'nb' || code === 'nn' ? 'no' : code;
  });
  const known = codes.flatMap((code) => ALL_LANGUAGES.filter((language) => language === code));
  return [...new Set([...known, 'en' as const])];
}
