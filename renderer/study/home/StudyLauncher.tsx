import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { StudyQueue } from '../../../shared/contracts/study';
import { localDayKey, streakView } from '../../../shared/gamification';
import { invoke } from '../../data/bridge';
import { useGamification } from '../../data/gamification';
import { useLoaded } from '../../data/useLoaded';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import { leadFocusTo } from '../../ui/focus';
import { Icon } from '../../ui/Icon';
import { FlashcardReviewDialog } from '../cards/FlashcardReviewDialog';
import { type ReviewCard, reviewCardOf } from '../cards/review';
import { QuizLauncher } from '../quiz/QuizLauncher';
import type { QuizScope } from '../quiz/quizRun';
import { type Course, courseQueues } from './CoursesStrip';
import { SplitButton } from './SplitButton';
import styles from './StudyLauncher.module.css';

const EVERYTHING = { space: 'study' } as const;
const NO_CARDS: StudyQueue['counts'] = { due: 0, new: 0, later: 0, fading: 0, total: 0 };

/** Starts a review or a quiz, of all courses or of one. `children` stand at the end of the row. */
export function StudyLauncher({
  courses,
  onOpenProgress,
  children,
}: {
  courses: Course[];
  onOpenProgress: () => void;
  children?: ReactNode;
}) {
  const { t } = useTranslation();
  const queue = useLoaded('counts', () => invoke('study:queue', EVERYTHING), courseQueues).value;
  const counts = queue?.counts ?? NO_CARDS;
  const ready = counts.due + counts.new;
  const [review, setReview] = useState<ReviewCard[] | null>(null);
  const [quiz, setQuiz] = useState<{ pick: number; scope: QuizScope } | null>(null);

  const quizButton = useRef<HTMLButtonElement>(null);

  const startReview = async (scope: { space: 'study' } | { folderId: string }) => {
    const due = await invoke('study:queue', { ...scope, mode: 'due' }).catch(() => null);
    if (due?.cards.length) setReview(due.cards.map(reviewCardOf));
  };
  const startQuiz = (scope: QuizScope) =>
    setQuiz((last) => ({ pick: (last?.pick ?? 0) + 1, scope }));
  const studyAll = () => void startReview(EVERYTHING);
  const quizAll = () => startQuiz({ kind: 'space', ...EVERYTHING });

  const menu = {
    options: courses.map(({ id, name }) => ({ id, label: name })),
    emptyLabel: t('gamification.launch.noSubjects'),
  };
  return (
    <section className={styles.launcher}>
      {children}
      <StreakBanner ready={ready} onStudy={studyAll} />
      <SplitButton
        icon="play"
        label={
          ready > 0
            ? t('gamification.launch.studyNow', { due: counts.due, new: counts.new })
            : t('gamification.launch.noCards')
        }
        disabled={ready === 0}
        onMain={studyAll}
        allLabel={t('gamification.launch.studyAll')}
        menuLabel={t('gamification.launch.studySubject')}
        onPick={(folderId) => void startReview({ folderId })}
        {...menu}
      />
      <SplitButton
        ref={quizButton}
        icon="brain"
        variant="secondary"
        label={t('gamification.launch.quizMe')}
        disabled={counts.total === 0}
        onMain={quizAll}
        allLabel={t('gamification.launch.quizAll')}
        menuLabel={t('gamification.launch.quizSubject')}
        onPick={(folderId) => startQuiz({ kind: 'folder', folderId })}
        {...menu}
      />
      <Button variant="ghost" size="sm" className={styles.progress} onClick={onOpenProgress}>
        <Icon name="trending-up" />
        {t('gamification.cta.progress')}
      </Button>
      {review && (
        <FlashcardReviewDialog
          open
          onOpenChange={(open) => !open && setReview(null)}
          cards={review}
        />
      )}
      {quiz && (
        <QuizLauncher
          key={quiz.pick}
          scope={quiz.scope}
          onRunClosed={() => {
            setQuiz(null);
            leadFocusTo(quizButton.current);
          }}
          trigger={(open) => <AutoOpenQuiz onOpen={open} />}
        />
      )}
    </section>
  );
}

/** Stands where a button would be that has been pressed already. */
function AutoOpenQuiz({ onOpen }: { onOpen: () => void }) {
  const open = useRef(onOpen);
  useEffect(() => {
    open.current(); // what it may answer is no way to stop it
  }, []);
  return null;
}

/** Says what waits, or what is about to be lost, until something was studied today. */
function StreakBanner({ ready, onStudy }: { ready: number; onStudy: () => void }) {
  const { t } = useTranslation();
  const { profile } = useGamification();
  if (!profile) return null;
  const { studiedToday, atRisk, displayCurrent: days } = streakView(profile.streak, localDayKey());
  if (studiedToday || (!atRisk && ready === 0)) return null;
  const text = !atRisk
    ? t('gamification.banner.ready', { count: ready })
    : ready > 0
      ? t('gamification.banner.streakWithCards', { days, count: ready })
      : t('gamification.banner.streak', { days });
  const words = (
    <>
      <Icon name="flame" />
      {text}
    </>
  );
  if (ready === 0) return <p className={cn('banner', styles.streak)}>{words}</p>;
  return (
    <button type="button" className={cn('banner', styles.streak)} onClick={onStudy}>
      {words}
      <span>
        {t('gamification.banner.go')}
        <Icon name="chevron-right" />
      </span>
    </button>
  );
}
