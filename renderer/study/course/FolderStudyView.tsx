import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EventPayload } from '../../../shared/events';
import { type ArtifactType, artifactTypeName, useArtifactTypes } from '../../data/artifactTypes';
import { invoke, subscribe } from '../../data/bridge';
import { createStore } from '../../data/createStore';
import { useNavigate } from '../../data/navigation';
import { anyOf, anySession, type Changes } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { Empty } from '../../ui/messages';
import { FlashcardReviewDialog } from '../cards/FlashcardReviewDialog';
import { type ReviewCard, reviewCardOf } from '../cards/review';
import { AddMaterialDialog } from '../material/AddMaterialDialog';
import { ConceptScreenplayer } from '../quiz/ConceptScreenplayer';
import { QuizLauncher } from '../quiz/QuizLauncher';
import { buildLectureStats, estimateStudyMin, type LectureStats } from './course';
import styles from './course.module.css';
import { FolderMasteryCard } from './FolderMasteryCard';
import { ArtifactIcon, BrowseListDialog } from './StudyList';

/** A course: how far its cards have come, and every way to study them. */
export function FolderStudyView({
  folderId,
  folderName,
  onClose,
  addOpenRequest,
  onAddOpenRequestHandled,
}: {
  folderId: string;
  folderName: string;
  onClose: () => void;
  /** Material is to be added at once. */
  addOpenRequest: boolean;
  onAddOpenRequestHandled: () => void;
}) {
  const { t } = useTranslation();
  const { openSession, startRecording } = useNavigate();
  const types = useArtifactTypes();
  // What is studied here changes all that is shown, which waits until the desk is left.
  const [studied] = useState(createSignal);
  const { value: study, error } = useLoaded(
    folderId,
    () => invoke('folder:study', { folderId }),
    anyOf(anySession, courseView(folderId, 'study'), studied.changes),
  );
  const counts = useLoaded(
    folderId,
    () => invoke('study:queue', { folderId }),
    anyOf(anySession, courseView(folderId, 'queue'), studied.changes),
  ).value?.counts;

  const review = useReview(folderId, studied.emit);
  const [isPlaying, setIsPlaying] = useState(false);
  const [browsedId, setBrowsedId] = useState<string | null>(null);
  const [isAdding, setIsAdding] = useState(false);
  useEffect(() => {
    if (!addOpenRequest) return;
    setIsAdding(true);
    onAddOpenRequestHandled();
  }, [addOpenRequest, onAddOpenRequestHandled]);

  const groups = study?.groups ?? [];
  const countOf = (typeId: string) =>
    groups.find(({ artifactTypeId }) => artifactTypeId === typeId)?.items.length ?? 0;
  const conceptCount = countOf('key_concepts');
  const cardCount = countOf('flashcards');
  const addMaterial = (variant: 'neutral' | 'primary') => (
    <Button variant={variant} onClick={() => setIsAdding(true)}>
      <Icon name="plus" />
      {t('folder.addMaterial')}
    </Button>
  );
  return (
    <section className={styles.course} aria-labelledby="course-study">
      <header className={styles.head}>
        <h2 id="course-study">{t('folder.study')}</h2>
        {study && <span>{t('folder.sessionCount', { count: study.sessionCount })}</span>}
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('common.back')}
        </Button>
      </header>
      <div className={styles.actions}>
        {counts && counts.due + counts.new > 0 && (
          <Button variant="primary" onClick={() => void review.start('due')}>
            {t('folder.studyNow')} {t('folder.studyNowCounts', counts)}
          </Button>
        )}
        {conceptCount > 0 && (
          <Button variant="neutral" onClick={() => setIsPlaying(true)}>
            <Icon name="play" />
            {t('folder.playConcepts')}
          </Button>
        )}
        {counts && counts.total > 0 && (
          <QuizLauncher
            scope={{ kind: 'folder', folderId }}
            onRunClosed={studied.emit}
            trigger={(open) => (
              <Button variant="neutral" onClick={open}>
                {t('folder.quizCourse')}
              </Button>
            )}
          />
        )}
        {groups.length > 0 && addMaterial('neutral')}
      </div>
      {review.error !== null && <FailureLine of={review.error} />}
      <FolderMasteryCard
        folderId={folderId}
        counts={counts}
        dependsOn={anyOf(courseView(folderId, 'mastery'), studied.changes)}
        onReview={(mode) => void review.start(mode)}
      />

      {!study &&
        (error ? (
          <FailureLine of={error} />
        ) : (
          <p className="page-loading">{t('common.loading')}</p>
        ))}
      {study && groups.length === 0 && (
        <div className={styles.empty}>
          <Empty text={t(study.sessionCount === 0 ? 'folder.emptyCourse' : 'folder.studyEmpty')}>
            {addMaterial('primary')}
            <Button variant="outline" onClick={startRecording}>
              <Icon name="mic" />
              {t('nav.newRecording')}
            </Button>
          </Empty>
        </div>
      )}
      {groups.length > 0 && (
        <>
          <div className={styles.tiles}>
            {conceptCount > 0 && (
              <LauncherCard
                typeId="key_concepts"
                title={t('folder.launch.concepts')}
                subtitle={t('folder.launch.conceptsSub')}
                count={conceptCount}
                onClick={() => setIsPlaying(true)}
              />
            )}
            {cardCount > 0 && (
              <LauncherCard
                typeId="flashcards"
                title={t('folder.launch.flashcards')}
                subtitle={
                  counts?.due
                    ? t('folder.launch.flashcardsDue', { n: counts.due })
                    : t('folder.launch.flashcardsSub')
                }
                count={cardCount}
                onClick={() => void review.start('all')}
              />
            )}
            {groups
              .filter(({ artifactTypeId: id }) => id !== 'key_concepts' && id !== 'flashcards')
              .map(({ artifactTypeId, items }) => (
                <LauncherCard
                  key={artifactTypeId}
                  typeId={artifactTypeId}
                  title={artifactTypeName(artifactTypeId, types, t)}
                  subtitle={t('folder.launch.browse')}
                  count={items.length}
                  onClick={() => setBrowsedId(artifactTypeId)}
                />
              ))}
          </div>
          <LectureOverview
            lectures={buildLectureStats(groups)}
            typeIds={groups.map(({ artifactTypeId }) => artifactTypeId)}
            types={types}
            onOpenSession={openSession}
          />
        </>
      )}

      <ConceptScreenplayer
        open={isPlaying}
        onOpenChange={setIsPlaying}
        folderId={folderId}
        onOpenSession={openSession}
      />
      <FlashcardReviewDialog {...review.dialog} />
      <BrowseListDialog
        group={groups.find(({ artifactTypeId }) => artifactTypeId === browsedId)}
        allGroups={groups}
        types={types}
        onClose={() => setBrowsedId(null)}
        onOpenSession={openSession}
      />
      <AddMaterialDialog
        open={isAdding}
        onOpenChange={setIsAdding}
        lockedCourse={{ id: folderId, name: folderName }}
        onDone={() => setIsAdding(false)}
      />
    </section>
  );
}

/** Fetches the cards to review, and tells once they have been graded and the desk is left. */
function useReview(folderId: string, onStudied: () => void) {
  const [cards, setCards] = useState<ReviewCard[]>([]);
  const [open, setOpen] = useState(false);
  const [error, setError] = useState<unknown>(null);
  const isOpen = useRef(false);
  const onOpenChange = (next: boolean) => {
    isOpen.current = next;
    setOpen(next);
    if (!next) onStudied();
  };
  return {
    error,
    async start(mode: 'due' | 'fading' | 'all') {
      setError(null);
      try {
        const queue = await invoke('study:queue', { folderId, mode });
        if (queue.cards.length === 0) return;
        setCards(queue.cards.map(reviewCardOf));
        onOpenChange(true);
      } catch (failure) {
        setError(failure);
      }
    },
    dialog: {
      open,
      onOpenChange,
      cards,
      // The last grades may be kept only after the desk is left.
      onGraded: () => isOpen.current || onStudied(),
    },
  };
}

function createSignal() {
  const store = createStore({});
  const changes: Changes = (readAgain) => store.subscribe(readAgain);
  return { emit: () => store.set({}), changes };
}

/** For what the main process counts in the background. */
function courseView(id: string, wanted: EventPayload<'folder:viewUpdated'>['view']): Changes {
  return (readAgain) =>
    subscribe('folder:viewUpdated', ({ folderId, view }) => {
      if (folderId === id && view === wanted) readAgain();
    });
}

function LauncherCard({
  typeId,
  title,
  subtitle,
  count,
  onClick,
}: {
  typeId: string;
  title: string;
  subtitle: string;
  count: number;
  onClick: () => void;
}) {
  return (
    <button type="button" onClick={onClick}>
      <ArtifactIcon typeId={typeId} />
      <b title={title}>{title}</b>
      <span>{count}</span>
      <small>{subtitle}</small>
    </button>
  );
}

/** As many as `.counts` has. */
const COLUMNS = 4;

function LectureOverview({
  lectures,
  typeIds,
  types,
  onOpenSession,
}: {
  lectures: LectureStats[];
  /** Each has a column of its own, as far as there are. */
  typeIds: string[];
  types: ArtifactType[];
  onOpenSession: (sessionId: string) => void;
}) {
  const { t } = useTranslation();
  return (
    <section className={styles.lectures}>
      <h2>{t('folder.lectures')}</h2>
      <ul>
        {lectures.map(({ sessionId, title, counts }) => (
          <li key={sessionId}>
            <button type="button" title={title} onClick={() => onOpenSession(sessionId)}>
              {title}
            </button>
            <span className={styles.counts}>
              {[...counts].map(([typeId, count]) => {
                const label = `${count} ${artifactTypeName(typeId, types, t).toLowerCase()}`;
                return (
                  <button
                    type="button"
                    key={typeId}
                    title={label}
                    aria-label={label}
                    style={{ gridColumn: (typeIds.indexOf(typeId) % COLUMNS) + 1 }}
                    onClick={() => onOpenSession(sessionId)}
                  >
                    <ArtifactIcon typeId={typeId} />
                    {count}
                  </button>
                );
              })}
            </span>
            <span className={styles.time}>
              <Icon name="clock" />
              {t('study.overview.studyTime', { minutes: estimateStudyMin(counts) })}
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}
