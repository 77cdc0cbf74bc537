import { useTranslation } from 'react-i18next';
import { ALL_LANGUAGES } from '../../shared/choices';
import type { LanguageCode, UiLanguage } from '../../shared/settings';
import { readUiLanguage, SUPPORTED_UI_LANGUAGES } from '../data/uiLanguage';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { CheckRow, Label } from '../ui/fields';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import type { SpokenLanguages } from './answers';
import { Step } from './Step';
import styles from './setup.module.css';

export function LanguageStep({
  selected,
  primary,
  uiLang,
  onChangeUiLang,
  onToggle,
  onSetPrimary,
  onNext,
}: SpokenLanguages & {
  uiLang: UiLanguage;
  onChangeUiLang: (language: UiLanguage) => void;
  onToggle: (code: LanguageCode) => void;
  onSetPrimary: (code: LanguageCode) => void;
  onNext: () => void;
}) {
  const { t } = useTranslation();
  return (
    <Step
      title={t('setup.languagesTitle')}
      help={t('setup.languagesHelp')}
      before={
        <div className={cn('field', styles.uiLanguage)}>
          <Label htmlFor="setup-ui-language">{t('setup.uiLanguageLabel')}</Label>
          <Select value={uiLang} onValueChange={(text) => onChangeUiLang(readUiLanguage(text))}>
            <SelectTrigger id="setup-ui-language" size="sm">
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              {SUPPORTED_UI_LANGUAGES.map((language) => (
                <SelectItem key={language} value={language}>
                  {t(`lang.${language}`)}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </div>
      }
    >
      <ul className={styles.languages}>
        {ALL_LANGUAGES.map((code) => {
          const name = t(`lang.${code}`);
          const isSelected = selected.includes(code);
          const primaryText = t(code === primary ? 'setup.primary' : 'setup.setPrimary');
          return (
            <li key={code}>
              <CheckRow checked={isSelected} onChange={() => onToggle(code)}>
                {name}
              </CheckRow>
              {isSelected && (
                <button
                  type="button"
                  aria-pressed={code === primary}
                  aria-label={`${primaryText}: ${name}`}
                  onClick={() => onSetPrimary(code)}
                >
                  {primaryText}
                </button>
              )}
            </li>
          );
        })}
      </ul>
      <div className={styles.actions}>
        <Button disabled={selected.length === 0 || !primary} onClick={onNext}>
          {t('common.continue')}
        </Button>
      </div>
    </Step>
  );
}
