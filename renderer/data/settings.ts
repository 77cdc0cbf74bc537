import type { Settings } from '../../shared/settings';
import { invoke } from './bridge';
import { createStore, useStore } from './createStore';

const shown = createStore<Settings | null>(null);

/** The settings in the main window, whose pages are shown only once they are there. */
export function useSettings(): Settings {
  const settings = useStore(shown);
  if (!settings) throw new Error('the settings are not loaded yet');
  return settings;
}

/** Null until they are loaded. */
export function useLoadedSettings(): Settings | null {
  return useStore(shown);
}

/** Takes over settings as the main process has them. */
export function showSettings(settings: Settings): void {
  shown.set(settings);
}

/** Changes some settings, in this window at once. Should saving fail, it keeps them until it closes. */
export function changeSettings(patch: Partial<Settings>): void {
  const settings = shown.get();
  if (settings) shown.set({ ...settings, ...patch });
  patchSettings(patch).catch(() => {});
}

/**
 * Changes some settings and keeps the others. Settings are written whole, so two changes at once could
 * undo each other: every window's changes queue for one lock, in the order of their calls.
 */
export function patchSettings(patch: Partial<Settings>): Promise<Settings> {
  return navigator.locks.request('orbelo.settings', async () => {
    const settings = await invoke('settings:get', {});
    const saved = await invoke('settings:set', { ...settings, ...patch });
    if (shown.get()) shown.set(saved);
    return saved;
  });
}
