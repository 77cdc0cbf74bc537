import { useTranslation } from 'react-i18next';
import { codeOf } from '../../../shared/failures';
import type { TextKey } from '../../../shared/translations';
import type { CourseRef } from '../../data/lecturePlayer';
import { useNavigate } from '../../data/navigation';
import { CourseChoice } from '../../parts/CourseChoice';
import { FailureLine } from '../../parts/FailureLine';
import { DeckReady } from '../../study/material/DeckReady';
import dialogStyles from '../../study/material/dialogs.module.css';
import { Button, SubmitButton } from '../../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../ui/Dialog';
import { Input } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import { ErrorLine, Warning } from '../../ui/messages';
import styles from './ImportYoutubeDialog.module.css';
import { type ImportOutcome, type LectureImportMode, useLectureImport } from './useLectureImport';

const MODES: Record<
  LectureImportMode,
  { icon: IconName; subtitle: TextKey; name: TextKey; blurb: TextKey; submit: TextKey }
> = {
  quick: {
    icon: 'bolt',
    subtitle: 'studyYoutube.subtitleQuick',
    name: 'studyYoutube.modeQuick',
    blurb: 'studyYoutube.modeQuickBlurb',
    submit: 'studyYoutube.quickStart',
  },
  video: {
    icon: 'video',
    subtitle: 'studyYoutube.subtitleVideo',
    name: 'studyYoutube.modeVideo',
    blurb: 'studyYoutube.modeVideoBlurb',
    submit: 'studyYoutube.startVideo',
  },
  audio: {
    icon: 'volume',
    subtitle: 'studyYoutube.subtitleAudio',
    name: 'studyYoutube.modeAudio',
    blurb: 'studyYoutube.modeAudioBlurb',
    submit: 'studyYoutube.startAudio',
  },
};

/** Makes study material of a lecture on the video site, from its captions or by recording it. */
export function ImportYoutubeDialog({
  open,
  onOpenChange,
  lockedCourse,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  lockedCourse: CourseRef | null;
}) {
  const { t } = useTranslation();
  const lecture = useLectureImport(lockedCourse, () => onOpenChange(false));
  const { mode, isBusy, isRecording, outcome } = lecture;
  const isRecorded = mode !== 'quick';
  return (
    <Dialog
      open={open && !lecture.isAside}
      onOpenChange={(next) => {
        if (!isBusy) onOpenChange(next);
      }}
    >
      <DialogContent className={`form-dialog ${dialogStyles.dialog}`}>
        <DialogHeader>
          <DialogTitle>{t('studyYoutube.title')}</DialogTitle>
          <DialogDescription>{t(MODES[mode].subtitle)}</DialogDescription>
        </DialogHeader>
        {outcome?.state === 'done' ? (
          <DeckReady deck={outcome.deck} />
        ) : (
          <form
            onSubmit={(event) => {
              event.preventDefault();
              void lecture.submit();
            }}
          >
            <fieldset className={styles.modes} aria-label={t('studyYoutube.title')}>
              {(Object.keys(MODES) as LectureImportMode[]).map((id) => (
                <button
                  key={id}
                  type="button"
                  aria-pressed={mode === id}
                  aria-disabled={isBusy}
                  onClick={() => isBusy || lecture.chooseMode(id)}
                >
                  <Icon name={MODES[id].icon} />
                  <b>{t(MODES[id].name)}</b>
                  <small>{t(MODES[id].blurb)}</small>
                </button>
              ))}
            </fieldset>
            <Input
              autoFocus
              value={lecture.url}
              readOnly={isBusy}
              aria-label={t('studyYoutube.urlPlaceholder')}
              aria-invalid={outcome?.state === 'no-link' || undefined}
              placeholder={t('studyYoutube.urlPlaceholder')}
              onChange={({ target }) => lecture.setUrl(target.value)}
            />
            {lockedCourse ? (
              <p className={dialogStyles.locked}>
                {t('gamification.add.addingTo', { course: lockedCourse.name })}
              </p>
            ) : (
              !isRecorded && <CourseChoice {...lecture.course} onChange={lecture.changeCourse} />
            )}
            {isRecorded && isRecording && !isBusy && (
              <p className="banner">
                {t(lecture.isTaken ? 'studyYoutube.playerTaken' : 'studyYoutube.alreadyRecording')}
              </p>
            )}
            {isRecorded && !isRecording && !lecture.hasSystemAudio && (
              <p className="banner">
                <Icon name="volume-off" />
                {t('studyYoutube.noSystemAudio')}
              </p>
            )}
            {outcome && (
              <Problem
                outcome={outcome}
                startError={lecture.startError}
                otherwise={isRecorded ? 'studyYoutube.startFailed' : 'studyYoutube.quickFailed'}
                onRecordInstead={() => lecture.chooseMode('video')}
                onLeave={() => onOpenChange(false)}
              />
            )}
            <DialogFooter>
              <SubmitButton canSubmit={lecture.canSubmit} isBusy={isBusy}>
                {t(submitText(mode, isBusy, isRecording))}
              </SubmitButton>
            </DialogFooter>
          </form>
        )}
      </DialogContent>
    </Dialog>
  );
}

function submitText(mode: LectureImportMode, isBusy: boolean, isRecording: boolean): TextKey {
  if (mode === 'quick') return isBusy ? 'studyYoutube.quickBusy' : 'studyYoutube.quickStart';
  if (isRecording) return 'studyYoutube.openOnly';
  return isBusy ? 'studyYoutube.start' : MODES[mode].submit;
}

function Problem({
  outcome,
  startError,
  otherwise,
  onRecordInstead,
  onLeave,
}: {
  outcome: ImportOutcome;
  startError: string | null;
  otherwise: TextKey;
  onRecordInstead: () => void;
  onLeave: () => void;
}) {
  const { t } = useTranslation();
  const { openSettings } = useNavigate();
  if (outcome.state === 'no-link') return <ErrorLine>{t('studyYoutube.invalidUrl')}</ErrorLine>;
  if (outcome.state === 'empty') {
    return <Warning>{t('gamification.add.emptyResult')}</Warning>;
  }
  if (outcome.state === 'done') return null;
  if (outcome.state === 'not-started') return <FailureLine of={startError} {...{ otherwise }} />;
  const code = codeOf(outcome.failure);
  if (code === 'youtube-no-captions') {
    return (
      <Warning>
        {t('studyYoutube.noCaptions')}
        <Button variant="secondary" size="sm" onClick={onRecordInstead}>
          {t('studyYoutube.recordInstead')}
        </Button>
      </Warning>
    );
  }
  if (code === 'no-llm') {
    return (
      <Warning>
        {t('studyYoutube.noLlm')}
        <Button
          variant="secondary"
          size="sm"
          onClick={() => {
            onLeave();
            openSettings();
          }}
        >
          {t('gamification.add.openSettings')}
        </Button>
      </Warning>
    );
  }
  return <FailureLine of={outcome.failure} otherwise={otherwise} />;
}
