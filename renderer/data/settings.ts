import type { Settings } from '../../shared/settings';
import { invoke } from './bridge';
import { createStore, useStore } from './createStore';

const shown = createStore<Settings | null>(null);

/** As the main process has them. */
let stored: Settings | null = null;
/** Changes on their way there, the oldest first. They are shown already. */
let underWay: Partial<Settings>[] = [];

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
  stored = settings;
  show();
}

/**
 * Reads again what the main process or another window may have changed. Answers the newest settings there
 * are, with the changes that are on their way.
 */
export async function rereadSettings(): Promise<Settings> {
  await inTurn(async () => showSettings(await invoke('settings:get', {})));
  return shown.get()!;
}

/**
 * Changes some settings and keeps the others; a key set to undefined is removed. Pages show the change at
 * once, and what is stored again should it fail. What changes under the user's hand, such as a colour, is
 * written once it has rested for `restMs`.
 */
export async function patchSettings(patch: Partial<Settings>, restMs = 0): Promise<Settings> {
  underWay = [...underWay, patch];
  show();
  try {
    if (restMs) await rest(restMs);
    return await inTurn(async () => {
      const settings = await invoke('settings:get', {});
      stored = isReplaced(patch)
        ? settings
        : await invoke('settings:set', { ...settings, ...patch });
      return stored;
    });
  } finally {
    underWay = underWay.filter((change) => change !== patch);
    show();
  }
}

/** A later change is about the same. */
function isReplaced(patch: Partial<Settings>): boolean {
  const later = underWay.slice(underWay.indexOf(patch) + 1);
  return later.some((change) => Object.keys(patch).every((key) => key in change));
}

let resting = 0;

async function rest(ms: number): Promise<void> {
  await rereadSettings();
  resting += 1;
  await new Promise((resolve) => setTimeout(resolve, ms));
  resting -= 1;
}

function show(): void {
  if (stored) shown.set(Object.assign({}, stored, ...underWay));
}

/**
 * Settings are written whole, so two changes at once could undo each other: every window's changes queue
 * for one lock, in the order of their calls.
 */
function inTurn<T>(act: () => Promise<T>): Promise<T> {
  return navigator.locks.request('orbelo.settings', act);
}

// Module tests have no window.
if (typeof window !== 'undefined') {
  // What still rests is written as the page goes, over the settings that were read when it began to rest.
  window.addEventListener('pagehide', () => {
    const settings = shown.get();
    if (settings && resting > 0) void invoke('settings:set', settings);
  });
}
