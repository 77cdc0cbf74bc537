import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { LessonImportResult } from '../../shared/contracts/sharing';
import type { EventPayload } from '../../shared/events';
import { codeOf } from '../../shared/failures';
import type { ShareIncomingMeta } from '../../shared/records';
import { invoke, subscribe } from '../data/bridge';
import { explain } from '../data/failures';
import { fileNameOf, formatBytes, formatDay } from '../data/format';
import { sessionsBus } from '../data/sessionsBus';
import { type ChosenCourse, CourseChoice, useCourses } from '../parts/CourseChoice';
import { Done } from '../parts/Done';
import { FailureLine } from '../parts/FailureLine';
import { Button, SubmitButton } from '../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/Dialog';
import { Icon } from '../ui/Icon';
import { ErrorLine, Progress } from '../ui/messages';
import type { IncomingLesson } from './IncomingLessons';
import { KnownLesson } from './KnownLesson';
import styles from './lessons.module.css';

/** How long one may read that the lesson is there. */
const DONE_DWELL_MS = 1400;

/** Asks whether a lesson from somebody else is wanted. Until then nothing of it is fetched. */
export function ImportLessonDialog({
  lesson,
  isShown,
  onClose,
  onOpenSession,
}: {
  lesson: IncomingLesson;
  /** Behind another one it keeps what has been chosen, and goes on adding. */
  isShown: boolean;
  onClose: () => void;
  onOpenSession: (sessionId: string) => void;
}) {
  const { t } = useTranslation();
  const incoming = useIncomingLesson(lesson);
  const { outcome, isBusy } = incoming;
  const done = outcome?.state === 'done' ? outcome.lesson : null;
  const open = useRef(onOpenSession);
  open.current = onOpenSession;
  useEffect(() => {
    if (!done || !isShown) return;
    const timer = setTimeout(() => open.current(done.sessionId), DONE_DWELL_MS);
    return () => clearTimeout(timer);
  }, [done, isShown]);
  return (
    <Dialog open={isShown} onOpenChange={() => isBusy || onClose()}>
      <DialogContent
        className={`form-dialog ${styles.dialog}`}
        // It comes by itself: a press meant for what lay there before must not send it away.
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogHeader>
          <DialogTitle>{t('share.incoming.title')}</DialogTitle>
          <DialogDescription>{t('share.incoming.subtitle')}</DialogDescription>
        </DialogHeader>
        {done ? (
          <Done title={t('share.incoming.done', { count: done.cardCount })}>
            <p>{done.title}</p>
          </Done>
        ) : lesson.kind === 'share' && !lesson.meta ? (
          <UnusableLink error={lesson.error} onClose={onClose} />
        ) : (
          <Offer {...{ lesson, incoming, onClose, onOpenSession }} />
        )}
      </DialogContent>
    </Dialog>
  );
}

type Outcome =
  | { state: 'done' | 'duplicate'; lesson: LessonImportResult }
  | { state: 'failed'; failure: unknown };

function useIncomingLesson(lesson: IncomingLesson) {
  const { t } = useTranslation();
  const [chosen, setChosen] = useState<Partial<ChosenCourse>>({});
  const [firstCourse] = useCourses();
  const course = { courseId: firstCourse?.id ?? '', courseName: '', ...chosen };
  const [isBusy, setIsBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  return {
    course,
    chooseCourse: (changes: Partial<ChosenCourse>) => setChosen({ ...chosen, ...changes }),
    isBusy,
    outcome,
    accept: async ({ force = false } = {}) => {
      setIsBusy(true);
      setOutcome(null);
      const courseName = course.courseName.trim() || t('gamification.add.untitledCourse');
      const options = {
        ...(course.courseId ? { folderId: course.courseId } : { courseName }),
        ...(force && { force }),
      };
      try {
        const imported =
          lesson.kind === 'file'
            ? await invoke('lesson:import', { path: lesson.path, ...options })
            : await invoke('share:fetch', {
                shareId: lesson.shareId,
                secret: lesson.secret,
                ...options,
              });
        if (!imported.duplicateOf) sessionsBus.emit();
        setOutcome({ state: imported.duplicateOf ? 'duplicate' : 'done', lesson: imported });
      } catch (failure) {
        setOutcome({ state: 'failed', failure });
      }
      setIsBusy(false);
    },
  };
}

/** The same link may work a little later. */
const PASSING = ['network', 'not_uploaded'];

function UnusableLink({
  error = 'network',
  onClose,
}: {
  error?: EventPayload<'share:incoming'>['error'];
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { sentence = 'share.incoming.errorNetwork' } = explain(error);
  return (
    <>
      <div className={styles.unusable} role="alert">
        {!PASSING.includes(error) && <b>{t('share.incoming.unavailableTitle')}</b>}
        <p>{t(sentence)}</p>
      </div>
      <DialogFooter>
        <Button onClick={onClose}>{t('common.close')}</Button>
      </DialogFooter>
    </>
  );
}

function Offer({
  lesson,
  incoming: { course, chooseCourse, isBusy, outcome, accept },
  onClose,
  onOpenSession,
}: {
  lesson: IncomingLesson;
  incoming: ReturnType<typeof useIncomingLesson>;
  onClose: () => void;
  onOpenSession: (sessionId: string) => void;
}) {
  const { t } = useTranslation();
  const known = outcome?.state === 'duplicate' ? outcome.lesson : null;
  const hasCourse = course.courseId !== '' || course.courseName.trim() !== '';
  const canAdd = !isBusy && !known && hasCourse;
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        if (canAdd) void accept();
      }}
    >
      <IncomingLessonCard lesson={lesson} />
      <CourseChoice
        {...course}
        label="share.incoming.course"
        disabled={isBusy}
        onChange={chooseCourse}
      />
      {known && (
        <KnownLesson
          text="share.incoming.duplicate"
          title={known.title}
          isBusy={isBusy}
          onOpen={() => onOpenSession(known.sessionId)}
          onImportAnyway={() => void accept({ force: true })}
        />
      )}
      {isBusy && lesson.kind === 'share' && <Fetching shareId={lesson.shareId} />}
      {outcome?.state === 'failed' && (
        <ImportFailure of={outcome.failure} isLink={lesson.kind === 'share'} />
      )}
      <DialogFooter>
        <Button variant="ghost" disabled={isBusy} onClick={onClose}>
          {t('share.incoming.notNow')}
        </Button>
        <SubmitButton canSubmit={canAdd} isBusy={isBusy}>
          {t(isBusy ? 'share.incoming.adding' : 'share.incoming.add')}
        </SubmitButton>
      </DialogFooter>
    </form>
  );
}

function IncomingLessonCard({ lesson }: { lesson: IncomingLesson }) {
  const { t } = useTranslation();
  const contents = t('share.incoming.contents');
  if (lesson.kind === 'file') {
    return <LessonCard title={fileNameOf(lesson.path)}>{contents}</LessonCard>;
  }
  const { meta } = lesson;
  if (!meta) return null;
  const sender = senderLabel(meta);
  const lastDay = meta.expiresAt && formatDay(meta.expiresAt);
  const facts = [
    meta.bytes > 0 && formatBytes(meta.bytes),
    lastDay && t('share.incoming.expires', { date: lastDay }),
  ];
  return (
    <LessonCard title={meta.title} from={sender && t('share.incoming.from', { sender })}>
      {meta.message && <blockquote>{meta.message}</blockquote>}
      {contents} {meta.includesAudio && t('share.incoming.withAudio')}
      <small>{facts.filter(Boolean).join(' · ')}</small>
    </LessonCard>
  );
}

function LessonCard({
  title,
  from,
  children,
}: {
  title: string;
  from?: string;
  children: ReactNode;
}) {
  return (
    <div className={styles.lesson}>
      <Icon name="archive" />
      <div>
        <b>{title}</b>
        {from && <span>{from}</span>}
        <div>{children}</div>
      </div>
    </div>
  );
}

function senderLabel({ senderName, sender }: ShareIncomingMeta): string {
  return senderName && sender ? `${senderName} (${sender})` : (senderName ?? sender ?? '');
}

function Fetching({ shareId }: { shareId: string }) {
  const { t } = useTranslation();
  const [progress, setProgress] = useState<EventPayload<'share:incomingProgress'> | null>(null);
  useEffect(
    () =>
      subscribe('share:incomingProgress', (next) => {
        if (next.shareId === shareId) setProgress(next);
      }),
    [shareId],
  );
  const { phase = 'downloading', bytesDone = 0, bytesTotal = 0 } = progress ?? {};
  const text = t(
    phase === 'downloading' ? 'share.incoming.downloading' : 'share.incoming.importing',
  );
  return (
    <div className={styles.progress}>
      <Progress part={bytesTotal > 0 ? bytesDone / bytesTotal : 0} label={text} />
      <p role="status">{text}</p>
    </div>
  );
}

/** A file from the disk that isn't what it should be won't get better with another try; a download may. */
function ImportFailure({ of: failure, isLink }: { of: unknown; isLink: boolean }) {
  const { t } = useTranslation();
  if (isLink && codeOf(failure) === 'bad_hash')
    return <ErrorLine>{t('share.incoming.errorBadHash')}</ErrorLine>;
  return <FailureLine of={failure} otherwise="gamification.add.errorGeneric" />;
}
