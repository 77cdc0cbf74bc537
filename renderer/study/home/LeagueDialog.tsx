import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { LeagueRef } from '../../../shared/records';
import type { TextKey } from '../../../shared/translations';
import { invoke } from '../../data/bridge';
import { SubmitButton } from '../../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '../../ui/Dialog';
import { Input, Label } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import { ErrorLine } from '../../ui/messages';
import { Segmented } from '../../ui/Segmented';
import styles from './LeagueDialog.module.css';

const LONGEST = { displayName: 32, leagueName: 40, code: 16 };
const SHORTEST_CODE = 4;

interface FormProps {
  /** How the user is called in their other leagues. */
  defaultName: string;
  onJoined: (league: LeagueRef) => void;
}

/** Makes a league, or takes part in that of a friend. */
export function LeagueDialog({
  open,
  onOpenChange,
  defaultName,
  onJoined,
}: FormProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  const { t } = useTranslation();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className={styles.dialog}>
        <DialogHeader>
          <DialogTitle>{t('gamification.league.dialogTitle')}</DialogTitle>
          <DialogDescription>{t('gamification.league.dialogSubtitle')}</DialogDescription>
        </DialogHeader>
        <LeagueForm
          defaultName={defaultName}
          onJoined={(league) => {
            onJoined(league);
            onOpenChange(false);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

function LeagueForm({ defaultName, onJoined }: FormProps) {
  const { t } = useTranslation();
  const [mode, setMode] = useState<'create' | 'join'>('create');
  const [texts, setTexts] = useState({ displayName: defaultName, leagueName: '', code: '' });
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<TextKey | null>(null);
  const id = useId();

  const isCreating = mode === 'create';
  const displayName = texts.displayName.trim();
  const name = texts.leagueName.trim();
  const code = texts.code.trim();
  const isComplete = displayName && (isCreating ? name : code.length >= SHORTEST_CODE);
  const canSubmit = Boolean(isComplete) && !isBusy;

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (!canSubmit) return;
    setIsBusy(true);
    setProblem(null);
    try {
      const answer = isCreating
        ? await invoke('social:create', { name, displayName })
        : await invoke('social:join', { code, displayName });
      if (answer.ok) onJoined('ranking' in answer ? answer.ranking : answer);
      else setProblem(PROBLEMS[answer.error] ?? 'gamification.league.error');
    } catch {
      setProblem('gamification.league.error');
    }
    setIsBusy(false);
  };

  const field = (text: keyof typeof texts, label: TextKey, placeholder: string) => (
    <div className="field">
      <Label htmlFor={id + text}>{t(label)}</Label>
      <Input
        id={id + text}
        className={text === 'code' ? styles.code : undefined}
        value={texts[text]}
        maxLength={LONGEST[text]}
        placeholder={placeholder}
        onChange={({ target: { value } }) =>
          setTexts({ ...texts, [text]: text === 'code' ? value.toUpperCase() : value })
        }
      />
    </div>
  );
  return (
    <form className={styles.form} onSubmit={submit}>
      <Segmented
        label={t('gamification.league.dialogTitle')}
        value={mode}
        options={[
          ['create', t('gamification.league.create')],
          ['join', t('gamification.league.join')],
        ]}
        onChange={(next) => {
          setMode(next);
          setProblem(null);
        }}
      />
      {field('displayName', 'gamification.league.displayName', defaultName)}
      {isCreating
        ? field(
            'leagueName',
            'gamification.league.leagueName',
            t('gamification.league.leagueNamePlaceholder'),
          )
        : field('code', 'gamification.league.code', 'K7QF2M')}
      {problem && <ErrorLine>{t(problem)}</ErrorLine>}
      <p className={styles.privacy}>
        <Icon name="lock" />
        {t('gamification.league.privacy')}
      </p>
      <SubmitButton {...{ canSubmit, isBusy }}>
        {t(isCreating ? 'gamification.league.createCta' : 'gamification.league.joinCta')}
      </SubmitButton>
    </form>
  );
}

const PROBLEMS: Record<string, TextKey> = {
  not_found: 'gamification.league.notFound',
  no_identity: 'gamification.league.signedOut',
};
