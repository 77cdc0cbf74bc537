import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { useLatest } from '../../data/useLatest';
import { useAiStatus } from '../../parts/AiStatus';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../ui/Dialog';
import { Label, Switch } from '../../ui/fields';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/Select';
import { QuizRunnerDialog } from './QuizRunnerDialog';
import styles from './quiz.module.css';
import type { QuizRunConfig, QuizScope } from './quizRun';

const QUESTION_COUNT_CHOICES = [5, 10, 15, 20];
const DEFAULT_QUESTION_COUNT = 10;
/** Most concepts that a quiz on the weak ones is about, and the score from which one is no longer weak. */
const WEAK_FOCUS_COUNT = 6;
const STRONG_PCT = 75;

/**
 * Leads to a quiz, by way of its settings. `trigger` draws the control; without it there is a small
 * button. `onRunClosed` is called once the quiz is over and kept: what it has changed can be read again.
 */
export function QuizLauncher({
  scope,
  genLang,
  onRunClosed,
  trigger,
}: {
  scope: QuizScope;
  genLang?: string;
  onRunClosed?: () => void;
  trigger?: (open: () => void) => ReactNode;
}) {
  const { t } = useTranslation();
  const { requireAi } = useAiStatus();
  const [isChoosing, setIsChoosing] = useState(false);
  const [choice, setChoice] = useState({
    count: DEFAULT_QUESTION_COUNT,
    endless: false,
    focusWeak: false,
  });
  const [run, setRun] = useState<{ number: number; config: QuizRunConfig } | null>(null);

  // Questions are written while the learner still looks round.
  const warm = useLatest(() => warmBank(scope, genLang));
  const about = JSON.stringify([scope, genLang]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the subject that counts
  useEffect(() => warm.current(), [about]);

  const opener = useRef<Element | null>(null);
  const open = async () => {
    opener.current = document.activeElement;
    if (!(await requireAi())) return;
    setIsChoosing(true);
    warm.current();
  };
  const start = async () => {
    const { focusWeak, ...config } = choice;
    const focusConcepts =
      scope.kind === 'folder' && focusWeak ? await weakConcepts(scope.folderId) : [];
    // The quiz gives the focus back to where it was when it opened: that is to be the launcher's control.
    flushSync(() => setIsChoosing(false));
    if (opener.current instanceof HTMLElement) opener.current.focus();
    setRun((last) => ({
      number: (last?.number ?? 0) + 1,
      config: { ...config, ...(focusConcepts.length > 0 && { focusConcepts }) },
    }));
  };
  const close = async (saved: Promise<void>) => {
    setRun(null);
    await saved;
    onRunClosed?.();
  };

  return (
    <>
      {trigger ? (
        trigger(open)
      ) : (
        <Button variant="outline" size="sm" onClick={open}>
          {t('quiz.button')}
        </Button>
      )}
      <Dialog open={isChoosing} onOpenChange={setIsChoosing}>
        <QuizSettings scope={scope} choice={choice} onChoose={setChoice} onStart={start} />
      </Dialog>
      {run && (
        <QuizRunnerDialog
          key={run.number}
          scope={scope}
          config={run.config}
          genLang={genLang}
          onClose={close}
        />
      )}
    </>
  );
}

interface Choice {
  count: number;
  endless: boolean;
  focusWeak: boolean;
}

const TITLES = {
  session: 'quiz.configTitle',
  folder: 'quiz.configTitleFolder',
  space: 'quiz.configTitleSpace',
} as const;

function QuizSettings({
  scope,
  choice,
  onChoose,
  onStart,
}: {
  scope: QuizScope;
  choice: Choice;
  onChoose: (choice: Choice) => void;
  onStart: () => Promise<void>;
}) {
  const { t } = useTranslation();
  const [isStarting, setIsStarting] = useState(false);
  const id = useId();
  const start = async () => {
    setIsStarting(true);
    await onStart();
    setIsStarting(false);
  };
  return (
    <DialogContent aria-describedby={undefined}>
      <DialogHeader>
        <DialogTitle>{t(TITLES[scope.kind])}</DialogTitle>
      </DialogHeader>
      <div className={styles.settings}>
        <div className={styles.setting}>
          <Label htmlFor={`${id}-count`}>{t('quiz.questionCount')}</Label>
          <Select
            value={String(choice.count)}
            disabled={choice.endless}
            onValueChange={(count) => onChoose({ ...choice, count: Number(count) })}
          >
            <SelectTrigger id={`${id}-count`} size="sm">
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              {QUESTION_COUNT_CHOICES.map((count) => (
                <SelectItem key={count} value={String(count)}>
                  {count}
                </SelectItem>
              ))}
            </SelectContent>
          </Select>
        </div>
        <SwitchRow
          label={t('quiz.endless')}
          help={t('quiz.endlessHint')}
          checked={choice.endless}
          onChange={(endless) => onChoose({ ...choice, endless })}
        />
        {scope.kind === 'folder' && (
          <SwitchRow
            label={t('quiz.focusWeak')}
            help={t('quiz.focusWeakHint')}
            checked={choice.focusWeak}
            onChange={(focusWeak) => onChoose({ ...choice, focusWeak })}
          />
        )}
      </div>
      <DialogFooter>
        <Button variant="primary" disabled={isStarting} onClick={start}>
          {t('quiz.start')}
        </Button>
      </DialogFooter>
    </DialogContent>
  );
}

function SwitchRow({
  label,
  help,
  checked,
  onChange,
}: {
  label: string;
  help: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
}) {
  const id = useId();
  return (
    <div className={styles.setting}>
      <Label htmlFor={id}>{label}</Label>
      <Switch
        id={id}
        aria-describedby={`${id}-help`}
        checked={checked}
        onCheckedChange={onChange}
      />
      <p id={`${id}-help`}>{help}</p>
    </div>
  );
}

/** A quiz does without, should it fail. */
function warmBank(scope: QuizScope, genLang?: string): void {
  const language = genLang ? { outputLanguage: genLang } : {};
  if (scope.kind === 'session') {
    const { sessionId, extractionId } = scope;
    const reading = extractionId === 'primary' ? {} : { extractionId };
    invoke('quiz:warmBank', { sessionId, ...reading, ...language }).catch(() => {});
  } else if (scope.kind === 'folder') {
    invoke('quiz:warmFolderBank', { folderId: scope.folderId, ...language }).catch(() => {});
  }
}

async function weakConcepts(folderId: string): Promise<string[]> {
  const { concepts } = await invoke('study:conceptMastery', { folderId }).catch(() => ({
    concepts: [],
  }));
  return concepts
    .filter(({ avgScorePct }) => avgScorePct < STRONG_PCT)
    .slice(0, WEAK_FOCUS_COUNT)
    .map(({ concept }) => concept);
}
