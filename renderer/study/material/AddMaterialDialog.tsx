import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../../shared/failures';
import type { TextKey } from '../../../shared/translations';
import { withoutSign } from '../../data/format';
import { useNavigate } from '../../data/navigation';
import { useSpaceFolders } from '../../data/useFolders';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../ui/Dialog';
import { Input, Label, Textarea } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import { Segmented } from '../../ui/Segmented';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/Select';
import styles from './dialogs.module.css';
import { isPdf, type MaterialMode, type NewDeck, useAddMaterial } from './useAddMaterial';

const MODES: [MaterialMode, TextKey, IconName][] = [
  ['text', 'gamification.add.tabPaste', 'clipboard'],
  ['file', 'gamification.add.tabFile', 'file-text'],
  ['anki', 'gamification.add.tabAnki', 'layers'],
];

const STAGES = ['reading', 'generating', 'building'] as const;
const STAGE_MS = 4000;

const NEW_COURSE = 'new';

/** Makes a course of flashcards from notes, a document or a deck. */
export function AddMaterialDialog({
  open,
  onOpenChange,
  onDone,
  lockedCourse,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Called a moment after the deck is ready. */
  onDone: (deck: NewDeck) => void;
  /** The only course that the material may go to. */
  lockedCourse?: { id: string; name: string };
}) {
  const { t } = useTranslation();
  const adding = useAddMaterial({ lockedCourseId: lockedCourse?.id, onDone });
  const { isBusy, outcome, startAnew } = adding;
  const close = (next: boolean) => isBusy || onOpenChange(next);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new opening forgets how the last one ended
  useEffect(() => {
    if (open && !isBusy) startAnew();
  }, [open]);
  return (
    <Dialog open={open} onOpenChange={close}>
      <DialogContent className={styles.dialog}>
        <DialogHeader>
          <DialogTitle>{t('gamification.add.title')}</DialogTitle>
          <DialogDescription>{t('gamification.add.subtitle')}</DialogDescription>
        </DialogHeader>
        {outcome?.state === 'done' ? (
          <DeckReady deck={outcome.deck} />
        ) : outcome?.state === 'failed' && codeOf(outcome.failure) === 'no-llm' ? (
          <NoLanguageModel onLeave={() => onOpenChange(false)} />
        ) : (
          <MaterialForm {...{ adding, lockedCourse }} onLeave={() => close(false)} />
        )}
      </DialogContent>
    </Dialog>
  );
}

function MaterialForm({
  adding,
  lockedCourse,
  onLeave,
}: {
  adding: ReturnType<typeof useAddMaterial>;
  lockedCourse?: { name: string };
  onLeave: () => void;
}) {
  const { t } = useTranslation();
  const { startRecording } = useNavigate();
  const { material, change, isBusy, outcome, canSubmit } = adding;
  const { mode } = material;
  const stage = useBusyStage(isBusy);
  const submitKey = mode === 'anki' ? 'gamification.add.importDeck' : 'gamification.add.generate';
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        void adding.submit();
      }}
    >
      {lockedCourse ? (
        <p className={styles.locked}>
          {t('gamification.add.addingTo', { course: lockedCourse.name })}
        </p>
      ) : (
        <CourseChoice {...{ material, change }} />
      )}
      <Segmented
        label={t('gamification.add.title')}
        value={mode}
        options={MODES.map(([id, label, icon]) => [id, t(label), icon])}
        onChange={adding.chooseMode}
      />
      {mode === 'text' ? (
        <>
          <Input
            value={material.title}
            maxLength={512}
            aria-label={t('gamification.add.deckTitlePlaceholder')}
            placeholder={t('gamification.add.deckTitlePlaceholder')}
            onChange={({ target }) => change({ title: target.value })}
          />
          <Textarea
            rows={7}
            value={material.text}
            aria-label={t('gamification.add.pastePlaceholder')}
            placeholder={t('gamification.add.pastePlaceholder')}
            onChange={({ target }) => change({ text: target.value })}
          />
        </>
      ) : (
        <FileChoice {...{ material, change }} onChoose={() => void adding.chooseFile()} />
      )}
      {outcome?.state === 'failed' && (
        <FailureLine of={outcome.failure} otherwise="gamification.add.errorGeneric" />
      )}
      {outcome?.state === 'empty' && (
        <p className="banner" role="alert">
          <Icon name="alert" />
          {t('gamification.add.emptyResult')}
        </p>
      )}
      <DialogFooter>
        <Button
          variant="ghost"
          className={styles.way}
          onClick={() => {
            onLeave();
            startRecording();
          }}
        >
          {t('gamification.add.recordInstead')}
        </Button>
        <Button type="submit" variant="primary" aria-disabled={!canSubmit} aria-busy={isBusy}>
          {isBusy && <Icon name="refresh" className="icon-spin" />}
          {isBusy
            ? t(`gamification.add.stage.${stage}`)
            : t(outcome?.state === 'empty' ? 'gamification.add.tryAgain' : submitKey)}
        </Button>
      </DialogFooter>
    </form>
  );
}

type FieldProps = Pick<ReturnType<typeof useAddMaterial>, 'material' | 'change'>;

/** Only folders that hold what one puts there: others fill themselves. */
function CourseChoice({ material: { courseId, courseName }, change }: FieldProps) {
  const { t } = useTranslation();
  const courses = useSpaceFolders().filter(({ kind }) => kind === 'manual');
  const isKnown = courses.some(({ id }) => id === courseId);
  const id = useId();
  return (
    <div className="field">
      <Label htmlFor={id}>{t('gamification.add.course')}</Label>
      <div className={styles.course}>
        <Select
          value={isKnown ? courseId : NEW_COURSE}
          onValueChange={(chosen) => change({ courseId: chosen === NEW_COURSE ? '' : chosen })}
        >
          <SelectTrigger id={id}>
            <SelectValue />
          </SelectTrigger>
          <SelectContent position="popper" align="start">
            <SelectItem value={NEW_COURSE}>{t('gamification.add.newCourse')}</SelectItem>
            {courses.map((course) => (
              <SelectItem key={course.id} value={course.id}>
                {course.name}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        {!isKnown && (
          <Input
            value={courseName}
            maxLength={128}
            aria-label={t('gamification.add.courseNamePlaceholder')}
            placeholder={t('gamification.add.courseNamePlaceholder')}
            onChange={({ target }) => change({ courseName: target.value })}
          />
        )}
      </div>
    </div>
  );
}

function FileChoice({
  material: { mode, filePath, pageStart, pageEnd },
  change,
  onChoose,
}: FieldProps & { onChoose: () => void }) {
  const { t } = useTranslation();
  const id = useId();
  const page = (name: 'pageStart' | 'pageEnd', value: string, label: string) => (
    <Input
      id={id + name}
      type="number"
      min={1}
      value={value}
      placeholder={label}
      aria-label={`${t('gamification.add.pageRange')} ${label}`}
      onChange={({ target }) => change({ [name]: target.value })}
    />
  );
  const emptyKey = mode === 'anki' ? 'gamification.add.chooseAnki' : 'gamification.add.chooseFile';
  return (
    <>
      <button type="button" className={styles.file} onClick={onChoose}>
        <Icon name={filePath ? 'file-text' : 'upload'} />
        <span>{filePath.split(/[\\/]/).at(-1) || t(emptyKey)}</span>
      </button>
      {mode === 'anki' && <p className="field-help">{t('gamification.add.ankiHint')}</p>}
      {mode === 'file' && isPdf(filePath) && (
        <div className="field">
          <Label htmlFor={`${id}pageStart`}>{t('gamification.add.pageRange')}</Label>
          <div className={styles.pages}>
            {page('pageStart', pageStart, t('gamification.add.pageFrom'))}–
            {page('pageEnd', pageEnd, t('gamification.add.pageTo'))}
          </div>
          <p className="field-help">{t('gamification.add.pageRangeHint')}</p>
        </div>
      )}
    </>
  );
}

function DeckReady({ deck: { cardCount, gamification, skippedMedia } }: { deck: NewDeck }) {
  const { t } = useTranslation();
  return (
    <div className={styles.done} role="status">
      <Icon name="check" />
      <b>{withoutSign(t('gamification.add.deckReady', { count: cardCount }))}</b>
      {!!gamification?.xpGained && (
        <span>{t('gamification.reward.xp', { xp: gamification.xpGained })}</span>
      )}
      {!!skippedMedia && <p>{t('gamification.add.ankiMediaSkipped', { count: skippedMedia })}</p>}
    </div>
  );
}

function NoLanguageModel({ onLeave }: { onLeave: () => void }) {
  const { t } = useTranslation();
  const { openSettings } = useNavigate();
  return (
    <div className={styles.notice} role="alert">
      <b>{t('gamification.add.noLlmTitle')}</b>
      <p>{t('gamification.add.noLlmBody')}</p>
      <Button
        onClick={() => {
          onLeave();
          openSettings();
        }}
      >
        {t('gamification.add.openSettings')}
      </Button>
    </div>
  );
}

/** Nobody knows how far the model has come, so the text follows the clock and stays with the last. */
function useBusyStage(isBusy: boolean): (typeof STAGES)[number] {
  const [stage, setStage] = useState(0);
  useEffect(() => {
    setStage(0);
    if (!isBusy) return;
    const ticker = setInterval(
      () => setStage((stage) => Math.min(stage + 1, STAGES.length - 1)),
      STAGE_MS,
    );
    return () => clearInterval(ticker);
  }, [isBusy]);
  return STAGES[stage]!;
}
