import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { defaultSettings, type Settings } from '../../shared/settings';

/** The store as it is after a start of the program. */
let store: typeof import('./settings');
async function restart() {
  vi.resetModules();
  store = await import('./settings');
}

beforeEach(async () => {
  await restart();
  await rm(dirname(store.settingsPath()), { recursive: true, force: true });
});

const stored = async () => JSON.parse(await readFile(store.settingsPath(), 'utf8'));
const filesBeside = () => readdir(dirname(store.settingsPath()));

const withKey: Settings = {
  ...defaultSettings(),
  llm: { provider: 'openai', openaiApiKeyEncrypted: 'c2VjcmV0' },
};

test('without a file there are the defaults, and reading makes no file', async () => {
  expect(await store.getSettings()).toEqual(defaultSettings());
  await expect(filesBeside()).rejects.toThrow('ENOENT');
});

test('patches issued without waiting all land, behind a failed one too', async () => {
  await store.setSettings(withKey);
  const refused = store.patchSettings({ languages: [] });
  store.patchSettings({ lastRecordVideo: true });
  store.patchSettings({ lastRecordLanguage: 'nb' });
  await store.patchSettings({ studyReminders: { enabled: false, hour: 7 } });
  await expect(refused).rejects.toThrow();

  const expected = {
    ...withKey,
    lastRecordVideo: true,
    lastRecordLanguage: 'nb',
    studyReminders: { enabled: false, hour: 7 },
  };
  expect(await store.getSettings()).toEqual(expected);
  expect(await stored()).toEqual(expected);
  await restart();
  expect(await store.getSettings()).toEqual(expected);
  expect(await filesBeside()).toEqual(['settings.json']);
});

test('a change sees what was written before it, and writes nothing when it returns nothing', async () => {
  store.patchSettings({ recordingDefaultLensId: 'student' });
  await store.updateSettings(({ recordingDefaultLensId, ...rest }) =>
    recordingDefaultLensId === 'student' ? rest : undefined,
  );
  expect(await stored()).not.toHaveProperty('recordingDefaultLensId');
  await rm(store.settingsPath());
  await store.updateSettings(() => undefined);
  expect(await filesBeside()).toEqual([]);
});

test('the stored API key never reaches a window and survives what a window saves', async () => {
  await store.setSettings(withKey);
  const seen = store.settingsForWindow(await store.getSettings());
  expect(JSON.stringify(seen)).not.toContain('openaiApiKeyEncrypted');
  await store.setSettingsFromWindow({ ...seen, uiLanguage: 'nb' });
  expect(await stored()).toEqual({ ...withKey, uiLanguage: 'nb' });
  await store.setSettingsFromWindow({
    ...seen,
    llm: { provider: 'openai', openaiApiKeyEncrypted: 'b3RoZXI=' },
  });
  expect((await stored()).llm.openaiApiKeyEncrypted).toBe('c2VjcmV0');
});

test('values of earlier versions are upgraded on reading', async () => {
  await store.setSettings(defaultSettings());
  const old = {
    ...defaultSettings(),
    whisperModel: 'large-v3-turbo-q8_0',
    llm: { provider: 'anthropic', ollamaUrl: 'http://localhost:1', anthropicModel: 'x' },
    retired: true,
  };
  await writeFile(store.settingsPath(), JSON.stringify(old));
  await restart();
  expect(await store.getSettings()).toEqual({
    ...defaultSettings(),
    whisperModel: 'medium-q5_0',
    llm: { provider: 'ollama', ollamaUrl: 'http://localhost:1' },
  });
});

test('one odd value costs only itself, and the file is copied aside before the next write', async () => {
  const kept = { ...defaultSettings(), artifactAudience: { open_questions: 'internal' } } as const;
  await store.setSettings(kept);
  await writeFile(store.settingsPath(), JSON.stringify({ ...kept, themeMode: 'sepia' }));
  await restart();
  expect(await store.getSettings()).toEqual(kept);
  await store.patchSettings({ lastRecordVideo: true });
  expect(await filesBeside()).toHaveLength(2);
});

test.each(['{"schemaVersion": 1, "llm"', '[]', '{"schemaVersion": 2}'])(
  'the unusable file %s is copied aside before the first write, once',
  async (text) => {
    await store.setSettings(defaultSettings());
    await writeFile(store.settingsPath(), text);
    await restart();
    expect(await store.getSettings()).toEqual(defaultSettings());
    expect(await readFile(store.settingsPath(), 'utf8')).toBe(text);

    await store.patchSettings({ lastRecordVideo: true });
    await store.patchSettings({ lastRecordVideo: false });
    expect(await stored()).toEqual({ ...defaultSettings(), lastRecordVideo: false });
    const copies = (await filesBeside()).filter((name) => name !== 'settings.json');
    expect(copies).toHaveLength(1);
    expect(await readFile(`${dirname(store.settingsPath())}/${copies[0]}`, 'utf8')).toBe(text);
  },
);
