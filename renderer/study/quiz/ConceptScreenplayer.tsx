import { type CSSProperties, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ConceptCluster } from '../../../shared/contracts/study';
import { invoke } from '../../data/bridge';
import { formatMoment } from '../../data/format';
import { nothing } from '../../data/sessionsBus';
import { useLatest } from '../../data/useLatest';
import { useLoaded } from '../../data/useLoaded';
import { useAiStatus } from '../../parts/AiStatus';
import { CardText } from '../../parts/CardText';
import { FailureSentence } from '../../parts/FailureSentence';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { Desk, DeskFoot } from '../Desk';
import styles from './concepts.module.css';

/** How long a slide stays while the show plays. */
const SLIDE_MS = 8000;

/**
 * The concepts of a course as a reel, the most common ones first: each by its name and its other names.
 * `onOpenSession` leads to the moment of the lecture where a concept comes up.
 */
export function ConceptScreenplayer({
  open,
  ...show
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  folderId: string;
  onOpenSession?: (sessionId: string, seekSec: number) => void;
}) {
  return open ? <Show key={show.folderId} {...show} /> : null;
}

function Show({
  onOpenChange,
  folderId,
  onOpenSession,
}: Omit<Parameters<typeof ConceptScreenplayer>[0], 'open'>) {
  const { t } = useTranslation();
  const { value: slides, error } = useLoaded(
    folderId,
    async () => slidesOf((await invoke('study:conceptRegistry', { folderId })).clusters),
    nothing,
  );
  const [index, setIndex] = useState(0);
  const [isPlaying, setIsPlaying] = useState(true);
  const slide = slides?.[index];
  const last = (slides?.length ?? 0) - 1;
  const { explanation, isExplaining, explain, forget } = useExplanation(slide);

  const move = (step: number) => {
    forget();
    if (index + step > last) setIsPlaying(false);
    setIndex(Math.max(0, Math.min(index + step, last)));
  };
  const isRunning = isPlaying && slide !== undefined && explanation === null;
  useTimer(isRunning, slide?.id, () => move(1));
  const keys: Record<string, () => void> = {
    ArrowRight: () => move(1),
    ArrowLeft: () => move(-1),
    ' ': () => setIsPlaying(!isPlaying),
  };

  const close = () => onOpenChange(false);
  const sessionId = slide && lectureOf(slide);
  const atSec = slide?.atSec;
  return (
    <Desk
      title={
        <>
          <Icon name="book-open" className={styles.book} />
          <span className="visually-hidden">{t('folder.player.title')} </span>
          {slide
            ? t('folder.player.progress', { n: index + 1, total: last + 1 })
            : t(slides || error ? 'folder.player.title' : 'common.loading')}
        </>
      }
      onClose={close}
      onKeyDown={(event) => {
        const act = keys[event.key];
        if (act) event.preventDefault(); // the focused button would be pressed as well
        act?.();
      }}
    >
      <ConceptSlideshowProgress
        ids={slides?.map(({ id }) => id) ?? []}
        activeIndex={index}
        isRunning={isRunning}
      />
      <div className={styles.stage} aria-live={isPlaying ? 'off' : 'polite'}>
        {error && <FailureSentence of={error} />}
        {slides?.length === 0 && <p className={styles.empty}>{t('folder.player.empty')}</p>}
        {slide && <Slide key={slide.id} concept={slide} explanation={explanation} />}
      </div>
      <DeskFoot>
        <div className={styles.controls}>
          <Button
            variant="ghost"
            size="icon-sm"
            disabled={index === 0}
            aria-label={t('folder.player.prev')}
            title={t('folder.player.prev')}
            onClick={() => move(-1)}
          >
            <Icon name="chevron-left" />
          </Button>
          <Button
            variant={isPlaying ? 'ghost' : 'default'}
            size="icon-sm"
            autoFocus
            disabled={!slide}
            aria-label={t(isPlaying ? 'folder.player.pause' : 'folder.player.play')}
            title={t(isPlaying ? 'folder.player.pause' : 'folder.player.play')}
            onClick={() => setIsPlaying(!isPlaying)}
          >
            <Icon name={isPlaying ? 'pause' : 'play'} />
          </Button>
          <Button
            variant="ghost"
            size="icon-sm"
            disabled={index >= last}
            aria-label={t('folder.player.next')}
            title={t('folder.player.next')}
            onClick={() => move(1)}
          >
            <Icon name="chevron-right" />
          </Button>
        </div>
        <div className={styles.controls}>
          <Button
            variant="ghost"
            size="sm"
            disabled={!slide || isExplaining}
            onClick={() => {
              setIsPlaying(false);
              void explain();
            }}
          >
            <Icon name="sparkles" />
            {t(
              isExplaining
                ? 'study.flashcardReview.explaining'
                : 'study.flashcardReview.explainDifferently',
            )}
          </Button>
          {onOpenSession && sessionId && atSec !== undefined && (
            <Button
              variant="neutral"
              size="sm"
              onClick={() => {
                close();
                onOpenSession(sessionId, atSec);
              }}
            >
              <Icon name="play" />
              {t('folder.player.jumpAt', { time: formatMoment(atSec) })}
            </Button>
          )}
        </div>
      </DeskFoot>
    </Desk>
  );
}

function Slide({ concept, explanation }: { concept: ConceptCluster; explanation: string | null }) {
  const { t } = useTranslation();
  const { canonical, aliases, detail, sessionIds } = concept;
  return (
    <article className={styles.slide}>
      {sessionIds.length > 1 && (
        <span className="tag">{t('folder.concepts.lectureCount', { n: sessionIds.length })}</span>
      )}
      <h3>{canonical}</h3>
      {aliases.length > 0 && (
        <p className={styles.aliases}>
          {t('folder.concepts.alsoCalled')} {aliases.join(', ')}
        </p>
      )}
      {detail && <p className={styles.detail}>{detail}</p>}
      {explanation !== null && (
        <div className={styles.explanation} role="status">
          <b>{t('study.flashcardReview.anotherWay')}</b>
          <CardText text={explanation} />
        </div>
      )}
    </article>
  );
}

/** A segment for each slide. That of the current one fills while its time runs. */
export function ConceptSlideshowProgress({
  ids,
  activeIndex,
  isRunning,
}: {
  ids: string[];
  activeIndex: number;
  isRunning: boolean;
}) {
  return (
    <div
      className={styles.progress}
      aria-hidden="true"
      style={{ '--slide-time': `${SLIDE_MS}ms` } as CSSProperties}
    >
      {ids.map((id, index) => (
        <span key={id} data-state={index < activeIndex ? 'done' : undefined}>
          {index === activeIndex && <i key={String(isRunning)} data-running={isRunning} />}
        </span>
      ))}
    </div>
  );
}

/** Key concepts alone, where the course has any. */
export function slidesOf(clusters: ConceptCluster[]): ConceptCluster[] {
  const keyConcepts = clusters
    .filter(({ artifactTypeId }) => artifactTypeId === 'key_concepts')
    .sort((a, b) => b.sessionIds.length - a.sessionIds.length || b.memberCount - a.memberCount);
  return keyConcepts.length > 0 ? keyConcepts : clusters;
}

function lectureOf({ seekSessionId, sessionIds }: ConceptCluster): string | undefined {
  return seekSessionId ?? sessionIds[0];
}

/** The language model's other words for the slide on screen. Those for an earlier one are dropped. */
function useExplanation(slide: ConceptCluster | undefined) {
  const { t } = useTranslation();
  const { requireAi } = useAiStatus();
  const [asked, setAsked] = useState<{ answer: string | null } | null>(null);
  const current = useLatest(asked);
  const explain = async () => {
    const sessionId = slide && lectureOf(slide);
    if (!sessionId || !(await requireAi())) return;
    const request = { answer: null };
    current.current = request;
    setAsked(request);
    const card = { sessionId, front: slide.canonical, back: slide.detail ?? '' };
    const answer = await invoke('study:explainCard', card).then(
      ({ explanation }) => explanation,
      () => t('folder.player.explainFailed'),
    );
    if (current.current === request) setAsked({ answer });
  };
  return {
    explanation: asked?.answer ?? null,
    isExplaining: asked?.answer === null,
    explain,
    forget: () => setAsked(null),
  };
}

/** Begins anew for each slide, and when the show goes on. */
function useTimer(isRunning: boolean, slideId: string | undefined, onTimeUp: () => void): void {
  const timeUp = useLatest(onTimeUp);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each slide has its full time
  useEffect(() => {
    if (!isRunning) return;
    const timer = setTimeout(() => timeUp.current(), SLIDE_MS);
    return () => clearTimeout(timer);
  }, [isRunning, slideId]);
}
