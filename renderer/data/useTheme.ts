import { useCallback, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { CustomTheme, Settings, ThemeMode, ThemePalette } from '../../shared/settings';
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

/** The look of the main window: kept in its storage for the next start, and in the settings. */
export function useTheme() {
  const [theme, setTheme] = useState(readStoredTheme);
  const prefersDark = useSyncExternalStore(subscribeToSystemTheme, systemPrefersDark);
  const attributes = useMemo(() => themeAttributes(theme, prefersDark), [theme, prefersDark]);
  useLayoutEffect(() => applyThemeToDocument(attributes), [attributes]);

  const change = useCallback((changed: Partial<Theme>) => {
    store(changed);
    setTheme((theme) => ({ ...theme, ...changed }));
  }, []);

  return {
    theme,
    attributes,

    /** The settings win over the window's storage; a key they lack leaves the stored value in force. */
    adoptTheme: useCallback(
      ({ themeMode, themePalette, customTheme }: Settings) =>
        change({
          ...(themeMode && { mode: themeMode }),
          ...(themePalette && { palette: themePalette }),
          ...(customTheme && { custom: customTheme }),
        }),
      [change],
    ),

    updateThemeMode: useCallback(
      (mode: ThemeMode) => {
        change({ mode });
        mirror({ themeMode: mode });
      },
      [change],
    ),
    updateThemePalette: useCallback(
      (palette: ThemePalette) => {
        change({ palette });
        mirror({ themePalette: palette });
      },
      [change],
    ),
    updateCustomTheme: useCallback(
      (custom: CustomTheme) => {
        change({ palette: 'custom', custom });
        mirror({ themePalette: 'custom', customTheme: custom });
      },
      [change],
    ),
    updateShadowDepth: useCallback((shadows: ShadowDepth) => change({ shadows }), [change]),
  };
}

export type ThemeControls = ReturnType<typeof useTheme>;

function store({ mode, palette, custom, shadows }: Partial<Theme>): void {
  if (mode) writeStored(THEME_MODE_KEY, mode);
  if (palette) writeStored(THEME_PALETTE_KEY, palette);
  if (custom) writeStored(THEME_CUSTOM_KEY, JSON.stringify(custom));
  if (shadows) writeStored(THEME_SHADOWS_KEY, shadows);
}

/** Should it fail, the window keeps the new look and the settings keep the old one. */
function mirror(patch: Partial<Settings>): void {
  patchSettings(patch).catch(() => {});
}

function subscribeToSystemTheme(listener: () => void): () => void {
  const query = matchMedia(DARK_QUERY);
  query.addEventListener('change', listener);
  return () => query.removeEventListener('change', listener);
}
