import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can } from '../../../shared/editions';
import { codeOf } from '../../../shared/failures';
import type { TextKey } from '../../../shared/translations';
import { fileNameOf } from '../../data/format';
import { type CourseRef, useYoutubePip } from '../../data/lecturePlayer';
import { useNavigate } from '../../data/navigation';
import { KnownLesson } from '../../lessons/KnownLesson';
import { CourseChoice } from '../../parts/CourseChoice';
import { FailureLine } from '../../parts/FailureLine';
import { Button, SubmitButton } from '../../ui/Button';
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
import { Warning } from '../../ui/messages';
import { Segmented } from '../../ui/Segmented';
import { DeckReady } from './DeckReady';
import styles from './dialogs.module.css';
import { isPdf, type MaterialMode, type NewDeck, useAddMaterial } from './useAddMaterial';

const MODES: [MaterialMode, TextKey, IconName][] = [
  ['text', 'gamification.add.tabPaste', 'clipboard'],
  ['file', 'gamification.add.tabFile', 'file-text'],
  ['anki', 'gamification.add.tabAnki', 'layers'],
  ['lesson', 'gamification.add.tabLesson', 'archive'],
];

const SUBMIT_KEYS: Record<MaterialMode, TextKey> = {
  text: 'gamification.add.generate',
  file: 'gamification.add.generate',
  anki: 'gamification.add.importDeck',
  lesson: 'gamification.add.importLesson',
};

const STAGES = ['reading', 'generating', 'building'] as const;
const STAGE_MS = 4000;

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
  lockedCourse?: CourseRef;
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
      <DialogContent className={`form-dialog ${styles.dialog}`}>
        <DialogHeader>
          <DialogTitle>{t('gamification.add.title')}</DialogTitle>
          <DialogDescription>{t('gamification.add.subtitle')}</DialogDescription>
        </DialogHeader>
        {outcome?.state === 'done' ? (
          <DeckReady deck={outcome.deck} />
        ) : outcome?.state === 'failed' && codeOf(outcome.failure) === 'no-llm' ? (
          <NoLanguageModel onLeave={() => onOpenChange(false)} />
        ) : (
          <MaterialForm {...{ adding, lockedCourse, onDone }} onLeave={() => close(false)} />
        )}
      </DialogContent>
    </Dialog>
  );
}

function MaterialForm({
  adding,
  lockedCourse,
  onDone,
  onLeave,
}: {
  adding: ReturnType<typeof useAddMaterial>;
  lockedCourse?: CourseRef;
  onDone: (deck: NewDeck) => void;
  onLeave: () => void;
}) {
  const { t } = useTranslation();
  const { startRecording } = useNavigate();
  const { openImportDialog } = useYoutubePip();
  const { material, change, isBusy, outcome, canSubmit } = adding;
  const { mode } = material;
  const stage = useBusyStage(isBusy);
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
        <CourseChoice {...material} onChange={change} />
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
        <FileChoice {...{ material, change }} onChoose={(kind) => void adding.chooseFile(kind)} />
      )}
      {outcome?.state === 'duplicate' && (
        <KnownLesson
          title={outcome.lesson.title}
          isBusy={isBusy}
          onOpen={outcome.lesson.folderId ? () => onDone(outcome.deck) : undefined}
          onImportAnyway={() => void adding.importAnyway()}
        />
      )}
      {outcome?.state === 'failed' && (
        <FailureLine of={outcome.failure} otherwise="gamification.add.errorGeneric" />
      )}
      {outcome?.state === 'empty' && <Warning>{t('gamification.add.emptyResult')}</Warning>}
      <DialogFooter>
        <div className={styles.ways}>
          <Button
            variant="ghost"
            size="sm"
            onClick={() => {
              onLeave();
              startRecording();
            }}
          >
            {t('gamification.add.recordInstead')}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            onClick={() => {
              onLeave();
              openImportDialog(lockedCourse);
            }}
          >
            {t('studyYoutube.importButton')}
          </Button>
        </div>
        <SubmitButton {...{ canSubmit, isBusy }}>
          {isBusy
            ? t(
                mode === 'lesson'
                  ? 'gamification.add.lessonImporting'
                  : `gamification.add.stage.${stage}`,
              )
            : t(outcome?.state === 'empty' ? 'gamification.add.tryAgain' : SUBMIT_KEYS[mode])}
        </SubmitButton>
      </DialogFooter>
    </form>
  );
}

type FieldProps = Pick<ReturnType<typeof useAddMaterial>, 'material' | 'change'>;

const CHOOSE_KEYS: Record<MaterialMode, TextKey> = {
  text: 'gamification.add.chooseFile',
  file: 'gamification.add.chooseFile',
  anki: 'gamification.add.chooseAnki',
  lesson: 'gamification.add.chooseLesson',
};

/** Only there does one dialog take files and folders. */
const CHOOSES_BOTH = navigator.platform.includes('Mac');

function FileChoice({
  material: { mode, filePath, pageStart, pageEnd },
  change,
  onChoose,
}: FieldProps & { onChoose: (kind?: 'folder') => void }) {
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
  return (
    <>
      <button type="button" className={styles.file} onClick={() => onChoose()}>
        <Icon name={filePath ? 'file-text' : 'upload'} />
        <span>{fileNameOf(filePath) || t(CHOOSE_KEYS[mode])}</span>
      </button>
      {mode === 'lesson' && (
        <>
          {!CHOOSES_BOTH && (
            <Button
              variant="ghost"
              size="sm"
              className={styles.folder}
              onClick={() => onChoose('folder')}
            >
              <Icon name="folder" />
              {t('gamification.add.chooseLessonFolder')}
            </Button>
          )}
          <p className="field-help">{t('gamification.add.lessonHint')}</p>
        </>
      )}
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

function NoLanguageModel({ onLeave }: { onLeave: () => void }) {
  const { t } = useTranslation();
  const { openSettings } = useNavigate();
  return (
    <div className={styles.notice} role="alert">
      <b>{t('gamification.add.noLlmTitle')}</b>
      <p>{t(can('cloudAi') ? 'gamification.add.noLlmBody' : 'ai.setup.help')}</p>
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
