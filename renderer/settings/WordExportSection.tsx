import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DEFAULT_HEADING_COLOR } from '../../shared/choices';
import { useSettings } from '../data/settings';
import { HEX_RE } from '../data/theme';
import { CHOOSING_COLOUR_MS } from '../data/useTheme';
import { Row, Section, Stamp } from '../parts/Section';
import { Button } from '../ui/Button';
import { Input } from '../ui/fields';
import { useSaving } from './useSaving';
import styles from './words.module.css';

export function WordExportSection() {
  const { t } = useTranslation();
  const { wordHeadingColor: color = DEFAULT_HEADING_COLOR } = useSettings();
  /** Perhaps half a colour. */
  const [typed, setTyped] = useState<string | null>(null);
  const [save, saving] = useSaving(CHOOSING_COLOUR_MS);
  const pick = (next: string) => save({ wordHeadingColor: next });
  return (
    <Section
      id="word-export"
      title={t('settings.wordExport.title')}
      help={t('settings.wordExport.help')}
    >
      <Row>
        <label className={styles.colour}>
          <span data-slot="label">{t('settings.wordExport.headingColor')}</span>
          <input
            type="color"
            className="color-well"
            value={color.toLowerCase()}
            onChange={(event) => pick(event.target.value)}
          />
        </label>
        <Input
          className={styles.hex}
          aria-label={t('settings.wordExport.headingColor')}
          spellCheck={false}
          value={typed ?? color}
          onChange={(event) => {
            const text = event.target.value.trim();
            setTyped(text);
            if (HEX_RE.test(text)) pick(text);
          }}
          onBlur={() => setTyped(null)}
        />
        {color.toUpperCase() !== DEFAULT_HEADING_COLOR && (
          <Button variant="ghost" size="sm" onClick={() => pick(DEFAULT_HEADING_COLOR)}>
            {t('settings.wordExport.reset')}
          </Button>
        )}
      </Row>
      <p className={styles.document} style={{ color }}>
        {t('settings.wordExport.preview')}
      </p>
      <Stamp of={saving} />
    </Section>
  );
}
