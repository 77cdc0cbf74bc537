import { useLayoutEffect, useMemo, useSyncExternalStore } from 'react';
import type { CustomTheme, Settings, ThemeMode, ThemePalette } from '../../shared/settings';
import { invoke } from './bridge';
import { createStore, useStore } from './createStore';
import { patchSettings } from './settings';
import { writeStored } from './storage';
import {
  applyThemeToDocument,
  DARK_QUERY,
  readStoredTheme,
  type ShadowDepth,
  systemPrefersDark,
  THEME_CUSTOM_KEY,
  THEME_MODE_KEY,
  THEME_PALETTE_KEY,
  THEME_SHADOWS_KEY,
  type Theme,
  themeAttributes,
} from './theme';

const shown = createStore(readStoredTheme());

/** The colour picker tells every colour that the pointer passes. */
export const CHOOSING_COLOUR_MS = 400;

/** The look of the main window: kept in its storage for the next start, and in the settings. */
export function useTheme(): Theme {
  return useStore(shown);
}

/** Gives the window its look. */
export function useThemedDocument(): void {
  const theme = useTheme();
  const prefersDark = useSyncExternalStore(subscribeToSystemTheme, systemPrefersDark);
  const attributes = useMemo(() => themeAttributes(theme, prefersDark), [theme, prefersDark]);
  useLayoutEffect(() => applyThemeToDocument(attributes), [attributes]);
}

/** The settings win over the window's storage; a key they lack leaves the stored value in force. */
export function adoptTheme({ themeMode, themePalette, customTheme }: Settings): void {
  change({
    ...(themeMode && { mode: themeMode }),
    ...(themePalette && { palette: themePalette }),
    ...(customTheme && { custom: customTheme }),
  });
}

export function updateThemeMode(mode: ThemeMode): Promise<void> {
  return changeAndStore({ mode }, { themeMode: mode });
}

export function updateThemePalette(palette: ThemePalette): Promise<void> {
  return changeAndStore({ palette }, { themePalette: palette });
}

export function updateCustomTheme(custom: CustomTheme): Promise<void> {
  return changeAndStore(
    { palette: 'custom', custom },
    { themePalette: 'custom', customTheme: custom },
    CHOOSING_COLOUR_MS,
  );
}

export function updateShadowDepth(shadows: ShadowDepth): void {
  change({ shadows });
}

function change(changed: Partial<Theme>): void {
  const { mode, palette, custom, shadows } = changed;
  if (mode) writeStored(THEME_MODE_KEY, mode);
  if (palette) writeStored(THEME_PALETTE_KEY, palette);
  if (custom) writeStored(THEME_CUSTOM_KEY, JSON.stringify(custom));
  if (shadows) writeStored(THEME_SHADOWS_KEY, shadows);
  shown.set({ ...shown.get(), ...changed });
}

/** Shown at once. Should storing fail, the window takes back the look it had. */
async function changeAndStore(
  changed: Partial<Theme>,
  patch: Partial<Settings>,
  restMs = 0,
): Promise<void> {
  const before = shown.get();
  change(changed);
  try {
    await patchSettings(patch, restMs);
  } catch (error) {
    change(before);
    // Several changes may have failed together: what is stored has the last word.
    await invoke('settings:get', {}).then(adoptTheme, () => {});
    throw error;
  }
}

function subscribeToSystemTheme(listener: () => void): () => void {
  const query = matchMedia(DARK_QUERY);
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
