import type { Settings } from '../../shared/settings';
import { invoke } from './bridge';

/**
 * Changes some settings and keeps the others. Settings are written whole, so two changes at once could
 * undo each other: every window's changes queue for one lock, in the order of their calls.
 */
export function patchSettings(patch: Partial<Settings>): Promise<Settings> {
  return navigator.locks.request('orbelo.settings', async () => {
    const settings = await invoke('settings:get', {});
    return invoke('settings:set', { ...settings, ...patch });
  });
}
