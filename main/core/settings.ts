import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import { platform } from '../../platform';
import { isRecord } from '../../shared/isRecord';
import { parseJson } from '../../shared/sessionFiles';
import { defaultSettings, Settings } from '../../shared/settings';
import { atomicWriteFile, copyAside, inTurn, readText } from './files';

/** Never fails: a missing or unusable file gives the defaults. Callers don't change the record. */
export async function getSettings(): Promise<Settings> {
  if (current) return current;
  loading ??= load();
  return loading;
}

/**
 * Changes the settings as the change before left them; nothing is written when `change` returns
 * nothing. Changes run one at a time, in the order they were asked for.
 */
export function updateSettings(
  change: (settings: Settings) => Settings | undefined,
): Promise<Settings> {
  return inTurn(settingsPath(), async () => {
    const before = await getSettings();
    const next = change(before);
    return next ? write(next) : before;
  });
}

/** Replaces single keys, each whole. A key is removed with `updateSettings`. */
export function patchSettings(patch: Partial<Settings>): Promise<Settings> {
  return updateSettings((settings) => ({ ...settings, ...patch }));
}

export function setSettings(next: Settings): Promise<Settings> {
  return updateSettings(() => next);
}

/** The windows never see the stored API key, not even encrypted. */
export function settingsForWindow(settings: Settings): Settings {
  if (!settings.llm) return settings;
  const { openaiApiKeyEncrypted, ...llm } = settings.llm;
  return { ...settings, llm };
}

/** Saves a window's whole record with the stored API key, which the record can't hold. */
export function setSettingsFromWindow(next: Settings): Promise<Settings> {
  return updateSettings((stored) => {
    if (!next.llm) return next;
    const openaiApiKeyEncrypted = stored.llm?.openaiApiKeyEncrypted;
    return { ...next, llm: { ...next.llm, openaiApiKeyEncrypted } };
  });
}

export function settingsPath(): string {
  return join(platform.app.userDataPath(), 'settings.json');
}

let current: Settings | null = null;
let loading: Promise<Settings> | null = null;
/** The file holds something that could not be used, which the next write would destroy. */
let isFileUnusable = false;

async function load(): Promise<Settings> {
  try {
    const text = await readText(settingsPath());
    current = text === null ? defaultSettings() : usable(text);
  } catch {
    isFileUnusable = true;
    current = defaultSettings();
  }
  return current;
}

/** One odd value costs only itself: with the others would go what may leave the firm, and the setup. */
function usable(text: string): Settings {
  const raw = migrated(parseJson('settings.json', z.record(z.string(), z.unknown()), text));
  const { success, data, error } = Settings.safeParse(raw);
  if (success) return data;
  isFileUnusable = true;
  const odd = error.issues.map(({ path }) => path[0]);
  if (odd.includes('schemaVersion')) return defaultSettings();
  const others = Object.entries(raw).filter(([key]) => !odd.includes(key));
  return Settings.parse({ ...defaultSettings(), ...Object.fromEntries(others) });
}

async function write(next: Settings): Promise<Settings> {
  const settings = Settings.parse(next);
  const path = settingsPath();
  await mkdir(dirname(path), { recursive: true });
  if (isFileUnusable) {
    await copyAside(path);
    isFileUnusable = false;
  }
  await atomicWriteFile(path, JSON.stringify(settings, null, 2));
  current = settings;
  return settings;
}

const RETIRED_MODELS: unknown[] = ['medium-q8_0', 'large-v3-turbo-q8_0'];

/** Turns what older versions wrote into today's values. */
function migrated(raw: Record<string, unknown>): Record<string, unknown> {
  const settings = { ...raw };
  if (RETIRED_MODELS.includes(settings.whisperModel)) settings.whisperModel = 'medium-q5_0';
  if (isRecord(settings.llm) && settings.llm.provider === 'anthropic') {
    settings.llm = { ...settings.llm, provider: 'ollama' };
  }
  return settings;
}
