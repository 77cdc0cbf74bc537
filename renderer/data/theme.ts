import type { CustomTheme, ThemeMode, ThemePalette } from '../../shared/settings';
import { readStored } from './storage';

export type ShadowDepth = 'flat' | 'comfortable';

export interface Theme {
  mode: ThemeMode;
  palette: ThemePalette;
  custom: CustomTheme;
  shadows: ShadowDepth;
}

export const THEME_MODE_KEY = 'orbelo.theme.mode';
export const THEME_PALETTE_KEY = 'orbelo.theme.palette';
export const THEME_CUSTOM_KEY = 'orbelo.theme.custom';
export const THEME_SHADOWS_KEY = 'orbelo.theme.shadows';

export const DEFAULT_CUSTOM_THEME: CustomTheme = {
  primary: '#d946ef',
  summary: '#06b6d4',
  task: '#10b981',
  decision: '#f59e0b',
};

/** The built-in palettes; `tokens.css` has their colours. */
export const PALETTE_OPTIONS: readonly { id: ThemePalette; label: string }[] = [
  { id: 'neon', label: 'Neon' },
  { id: 'cyan', label: 'Cyan' },
  { id: 'emerald', label: 'Emerald' },
  { id: 'indigo', label: 'Indigo' },
];

export const HEX_RE = /^#[0-9a-fA-F]{6}$/;

/** The look as the window last had it; the settings, which win, arrive after the first paint. */
export function readStoredTheme(): Theme {
  return {
    mode: readThemeMode(readStored(THEME_MODE_KEY)),
    palette: readThemePalette(readStored(THEME_PALETTE_KEY)),
    custom: readCustomTheme(readStored(THEME_CUSTOM_KEY)),
    shadows: readShadowDepth(readStored(THEME_SHADOWS_KEY)),
  };
}

export function readThemeMode(text: string | null): ThemeMode {
  return text === 'light' || text === 'dark' ? text : 'system';
}

export function readThemePalette(text: string | null): ThemePalette {
  const palettes = ['cyan', 'emerald', 'indigo', 'custom'] as const;
  return palettes.find((palette) => palette === text) ?? 'neon';
}

export function readShadowDepth(text: string | null): ShadowDepth {
  return text === 'comfortable' ? text : 'flat';
}

/** A colour that can't be read takes its own default and leaves the others alone. */
export function readCustomTheme(text: string | null): CustomTheme {
  let stored: Partial<Record<keyof CustomTheme, unknown>> | null = null;
  try {
    stored = JSON.parse(text ?? 'null');
  } catch {
    // Not ours, or half written.
  }
  const colour = (role: keyof CustomTheme) => {
    const value = stored?.[role];
    return typeof value === 'string' && HEX_RE.test(value) ? value : DEFAULT_CUSTOM_THEME[role];
  };
  return {
    primary: colour('primary'),
    summary: colour('summary'),
    task: colour('task'),
    decision: colour('decision'),
  };
}

export function resolveThemeMode(mode: ThemeMode, prefersDark: boolean): 'dark' | 'light' {
  if (mode === 'system') return prefersDark ? 'dark' : 'light';
  return mode;
}

export const DARK_QUERY = '(prefers-color-scheme: dark)';

export function systemPrefersDark(): boolean {
  return matchMedia(DARK_QUERY).matches;
}

/** The attributes that the values in `tokens.css` are chosen by. */
export function themeAttributes(theme: Theme, prefersDark: boolean) {
  return {
    'data-theme': resolveThemeMode(theme.mode, prefersDark),
    'data-palette': theme.palette,
    'data-shadows': theme.shadows,
  };
}

export function applyThemeToDocument(attributes: ReturnType<typeof themeAttributes>): void {
  for (const [name, value] of Object.entries(attributes)) {
    document.documentElement.setAttribute(name, value);
  }
}

const STEPS = [50, 100, 200, 300, 400, 500, 600, 700, 800, 900, 950] as const;

/** The share of the chosen colour in each step of its ramp: the rest is white up to 400, black from 600. */
const PRIMARY_SHARES = [10, 20, 36, 56, 78, 100, 84, 68, 54, 44, 30];

const SLATE = [
  '248 250 252',
  '241 245 249',
  '226 232 240',
  '203 213 225',
  '148 163 184',
  '100 116 139',
  '71 85 105',
  '51 65 85',
  '30 41 59',
  '15 23 42',
  '2 6 23',
];

const AMBER = [
  '255 251 235',
  '254 243 199',
  '253 230 138',
  '252 211 77',
  '251 191 36',
  '245 158 11',
  '217 119 6',
  '180 83 9',
  '146 64 14',
  '120 53 15',
  '69 26 3',
];

/** The style sheet of the palette "custom", made of the four colours that the user chose. */
export function customThemeCss(colours: CustomTheme): string {
  const mix = (colour: string, share: number, rest: string) =>
    `color-mix(in srgb, ${colour} ${share}%, ${rest})`;

  const ramps = STEPS.flatMap((step, index) => {
    const share = PRIMARY_SHARES[index] ?? 100;
    return [
      `--palette-primary-${step}: ${
        share === 100
          ? colours.primary
          : mix(colours.primary, share, step < 500 ? 'white' : 'black')
      };`,
      `--palette-secondary-${step}: rgb(${SLATE[index]});`,
      `--palette-accent1-${step}: rgb(${AMBER[index]});`,
    ];
  });

  const roles = {
    summary: colours.summary,
    task: colours.task,
    decision: colours.decision,
    mention: mix(colours.task, 50, colours.decision),
  };
  const inks = (share: number, rest: string, bgShare: number, bgRest: string) =>
    Object.entries(roles).flatMap(([role, colour]) => [
      `--semantic-${role}: ${mix(colour, share, rest)};`,
      `--semantic-${role}-bg: ${mix(colour, bgShare, bgRest)};`,
    ]);

  const rule = (selector: string, lines: string[]) => `${selector} { ${lines.join(' ')} }`;
  return [
    rule("[data-palette='custom']", ramps),
    rule(
      "[data-theme='dark'][data-palette='custom']",
      inks(78, 'white', 16, 'var(--app-surface-raised)'),
    ),
    rule("[data-theme='light'][data-palette='custom']", inks(68, 'black', 12, 'white')),
  ].join('\n');
}
