import { useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from '../../data/navigation';
import { readStored, writeStored } from '../../data/storage';
import { PALETTE_OPTIONS } from '../../data/theme';
import { updateThemeMode, updateThemePalette, useTheme } from '../../data/useTheme';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import styles from './ThemeHintCard.module.css';

const THEME_HINT_DISMISSED_KEY = 'orbelo.theme.hint.dismissed';

const MODES = [
  ['system', 'monitor'],
  ['dark', 'moon'],
  ['light', 'sun'],
] as const;

/** Invites to try another look, until it is dismissed for good. */
export function ThemeHintCard() {
  const { t } = useTranslation();
  const { openSettings } = useNavigate();
  const { mode, palette } = useTheme();
  const name = useId();
  const [isDismissed, setDismissed] = useState(() => readStored(THEME_HINT_DISMISSED_KEY) === '1');
  if (isDismissed) return null;

  const dismiss = () => {
    writeStored(THEME_HINT_DISMISSED_KEY, '1');
    setDismissed(true);
  };
  // A look that can't be stored is taken back on screen.
  const apply = (change: Promise<void>) => void change.catch(() => {});
  return (
    <section className={styles.hint}>
      <p>
        <small>
          <Icon name="palette" />
          {t('gamification.themeHint.kicker')}
        </small>
        {t('gamification.themeHint.title')}
      </p>
      <Button
        variant="ghost"
        size="icon-xs"
        title={t('gamification.themeHint.dismiss')}
        aria-label={t('gamification.themeHint.dismiss')}
        onClick={dismiss}
      >
        <Icon name="x" />
      </Button>
      <div className={styles.choices}>
        <div
          className={styles.swatches}
          role="radiogroup"
          aria-label={t('settings.appearance.palette')}
        >
          {PALETTE_OPTIONS.map(({ id, label }) => (
            <label key={id} data-palette={id} title={label}>
              <input
                type="radio"
                name={name}
                aria-label={label}
                checked={palette === id}
                onChange={() => apply(updateThemePalette(id))}
              />
              {palette === id && <Icon name="check" />}
            </label>
          ))}
        </div>
        <fieldset className="segmented" aria-label={t('settings.appearance.mode')}>
          {MODES.map(([id, icon]) => (
            <button
              type="button"
              key={id}
              aria-pressed={mode === id}
              onClick={() => apply(updateThemeMode(id))}
            >
              <Icon name={icon} />
              <span className="sentence">{t(`settings.appearance.${id}`)}</span>
            </button>
          ))}
        </fieldset>
        <Button variant="ghost" size="sm" className={styles.more} onClick={openSettings}>
          {t('gamification.themeHint.more')}
        </Button>
      </div>
    </section>
  );
}
