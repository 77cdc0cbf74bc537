import { useTranslation } from 'react-i18next';
import type { CustomTheme, ThemePalette } from '../../shared/settings';
import type { TextKey } from '../../shared/translations';
import {
  updateCustomTheme,
  updateShadowDepth,
  updateThemeMode,
  updateThemePalette,
  useTheme,
} from '../data/useTheme';
import { Section } from './Section';

const BUILT_IN_PALETTES: ThemePalette[] = ['neon', 'cyan', 'emerald', 'indigo'];

const CUSTOM_FIELDS: [keyof CustomTheme, TextKey][] = [
  ['primary', 'settings.appearance.fieldPrimary'],
  ['summary', 'settings.appearance.fieldSummary'],
  ['task', 'settings.appearance.fieldTasks'],
  ['decision', 'settings.appearance.fieldDecisions'],
];

export function AppearanceSection() {
  const { t } = useTranslation();
  const theme = useTheme();
  return (
    <Section title={t('settings.appearance.title')} help={t('settings.appearance.help')}>
      <Options
        label={t('settings.appearance.mode')}
        value={theme.mode}
        options={(['system', 'light', 'dark'] as const).map((mode) => [
          mode,
          t(`settings.appearance.${mode}`),
        ])}
        onChange={updateThemeMode}
      />
      <Options
        label={t('settings.appearance.shadows')}
        value={theme.shadows}
        options={(['flat', 'comfortable'] as const).map((depth) => [
          depth,
          t(`settings.appearance.shadows_${depth}`),
        ])}
        onChange={updateShadowDepth}
      />
      <fieldset className="palettes">
        <legend data-slot="label">{t('settings.appearance.palette')}</legend>
        {BUILT_IN_PALETTES.map((palette) => (
          <button
            type="button"
            className="palette"
            key={palette}
            data-palette={palette}
            aria-pressed={theme.palette === palette}
            aria-label={palette}
            title={palette}
            onClick={() => updateThemePalette(palette)}
          >
            <i />
            <i />
            <i />
            <i />
          </button>
        ))}
        <button
          type="button"
          className="palette palette-custom"
          aria-pressed={theme.palette === 'custom'}
          onClick={() => updateThemePalette('custom')}
        >
          {t('settings.appearance.custom')}
        </button>
      </fieldset>
      {theme.palette === 'custom' && (
        <div className="custom-colours">
          {CUSTOM_FIELDS.map(([role, label]) => (
            <label key={role}>
              <input
                type="color"
                className="color-well"
                value={theme.custom[role]}
                onChange={(event) =>
                  updateCustomTheme({ ...theme.custom, [role]: event.target.value })
                }
              />
              {t(label)}
            </label>
          ))}
        </div>
      )}
    </Section>
  );
}

function Options<Value extends string>({
  label,
  value,
  options,
  onChange,
}: {
  label: string;
  value: Value;
  options: (readonly [Value, string])[];
  onChange: (value: Value) => void;
}) {
  return (
    <fieldset>
      <legend data-slot="label">{label}</legend>
      <div className="segmented">
        {options.map(([option, text]) => (
          <button
            type="button"
            key={option}
            aria-pressed={value === option}
            onClick={() => onChange(option)}
          >
            <span className="sentence">{text}</span>
          </button>
        ))}
      </div>
    </fieldset>
  );
}
