import type { CSSProperties } from 'react';
import { useTranslation } from 'react-i18next';
import type { CustomTheme, ThemePalette, UiLanguage } from '../../shared/settings';
import type { TextKey } from '../../shared/translations';
import { applyUiLanguage } from '../data/i18n';
import { patchSettings } from '../data/settings';
import { PALETTE_OPTIONS } from '../data/theme';
import { SUPPORTED_UI_LANGUAGES } from '../data/uiLanguage';
import { useAttempts } from '../data/useAttempts';
import {
  updateCustomTheme,
  updateShadowDepth,
  updateThemeMode,
  updateThemePalette,
  useTheme,
} from '../data/useTheme';
import { FailureLine } from '../parts/FailureLine';
import { Group, Section } from '../parts/Section';
import styles from './AppearanceSection.module.css';
import { Choice } from './Choice';
import { OptionCards } from './OptionCards';

const CUSTOM_FIELDS: [keyof CustomTheme, TextKey][] = [
  ['primary', 'settings.appearance.fieldPrimary'],
  ['summary', 'settings.appearance.fieldSummary'],
  ['task', 'settings.appearance.fieldTasks'],
  ['decision', 'settings.appearance.fieldDecisions'],
];

export function AppearanceSection() {
  const { t, i18n } = useTranslation();
  const theme = useTheme();
  const { attempt, failure } = useAttempts();
  return (
    <Section
      id="appearance"
      title={t('settings.appearance.title')}
      help={t('settings.appearance.help')}
    >
      <Group label={t('settings.language.label')}>
        <Choice
          label={t('settings.language.label')}
          value={i18n.language as UiLanguage}
          options={SUPPORTED_UI_LANGUAGES.map((code) => [code, t(`lang.${code}`)])}
          onChange={(next) => void attempt(() => changeLanguage(next, i18n.language as UiLanguage))}
        />
        <p className="field-help">{t('settings.language.help')}</p>
      </Group>
      <Group label={t('settings.appearance.mode')}>
        <OptionCards
          label={t('settings.appearance.mode')}
          look="poster"
          columns={3}
          value={theme.mode}
          options={(['system', 'dark', 'light'] as const).map((mode) => ({
            value: mode,
            title: <span className="sentence">{t(`settings.appearance.${mode}`)}</span>,
            blurb: t(`settings.appearance.${mode}Desc`),
            picture: <Sheet themes={mode === 'system' ? ['light', 'dark'] : [mode]} />,
          }))}
          onChange={(mode) => void attempt(() => updateThemeMode(mode))}
        />
      </Group>
      <Group label={t('settings.appearance.shadows')}>
        <OptionCards
          label={t('settings.appearance.shadows')}
          look="picture"
          columns={2}
          value={theme.shadows}
          options={(['flat', 'comfortable'] as const).map((depth) => ({
            value: depth,
            title: <span className="sentence">{t(`settings.appearance.shadows_${depth}`)}</span>,
            blurb: t(`settings.appearance.shadows_${depth}Desc`),
            picture: <span className={styles.leaf} data-shadows={depth} />,
          }))}
          onChange={updateShadowDepth}
        />
      </Group>
      <Group label={t('settings.appearance.palette')}>
        <OptionCards<ThemePalette>
          label={t('settings.appearance.palette')}
          look="picture"
          columns={2}
          value={theme.palette}
          options={[
            ...PALETTE_OPTIONS.map(({ id, label }) => ({
              value: id,
              title: label,
              blurb: t('settings.appearance.paletteRoles'),
              picture: <Pens palette={id} />,
            })),
            {
              value: 'custom',
              title: t('settings.appearance.custom'),
              blurb: t('settings.appearance.customDesc'),
              picture: <Pens colours={theme.custom} />,
            },
          ]}
          onChange={(palette) => void attempt(() => updateThemePalette(palette))}
        />
        {theme.palette === 'custom' && (
          <div className={styles.colours}>
            {CUSTOM_FIELDS.map(([role, label]) => (
              <label key={role}>
                <input
                  type="color"
                  className="color-well"
                  value={theme.custom[role]}
                  onChange={(event) =>
                    void attempt(() =>
                      updateCustomTheme({ ...theme.custom, [role]: event.target.value }),
                    )
                  }
                />
                <span>{t(label)}</span>
                <code>{theme.custom[role]}</code>
              </label>
            ))}
          </div>
        )}
      </Group>
      {Boolean(failure) && <FailureLine of={failure} />}
    </Section>
  );
}

/** The window speaks the new language at once, and the old one again should saving fail. */
async function changeLanguage(uiLanguage: UiLanguage, before: UiLanguage): Promise<void> {
  applyUiLanguage(uiLanguage);
  try {
    await patchSettings({ uiLanguage });
  } catch (error) {
    applyUiLanguage(before);
    throw error;
  }
}

/** A small page in each of the lights. */
function Sheet({ themes }: { themes: ('light' | 'dark')[] }) {
  return (
    <span className={styles.sheet}>
      {themes.map((theme) => (
        <i key={theme} data-theme={theme} />
      ))}
    </span>
  );
}

function Pens({ palette, colours }: { palette?: ThemePalette; colours?: CustomTheme }) {
  const own: CSSProperties | undefined = colours && {
    '--palette-swatch-1': colours.primary,
    '--palette-swatch-2': colours.summary,
    '--palette-swatch-3': colours.task,
    '--palette-swatch-4': colours.decision,
  };
  return (
    <span className={styles.pens} data-palette={palette} style={own}>
      <i />
      <i />
      <i />
      <i />
    </span>
  );
}
