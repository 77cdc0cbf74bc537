import {
  type ReactNode,
  type Ref,
  useDeferredValue,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { CardAudio, CardImages } from '../../parts/CardMedia';
import { FailureSentence } from '../../parts/FailureSentence';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { Desk } from '../Desk';
import { CardActions } from './CardActions';
import { CardNote } from './CardNote';
import { CardSource } from './CardSource';
import { FlashcardFace } from './FlashcardFace';
import {
  afterFailure,
  afterGrade,
  afterStep,
  isGradable,
  keyOf,
  type Rating,
  type ReviewCard,
  startReview,
  withNote,
} from './review';
import styles from './review.module.css';
import { useReviewKeys } from './useReviewKeys';

/**
 * Leads through a list of cards: the question, the answer, and how well it was remembered. Each opening
 * begins anew with the cards of that moment. `onGraded` is called when a grade has been kept, which may
 * be after the dialog has closed.
 */
export function FlashcardReviewDialog({
  open,
  onOpenChange,
  cards,
  onGraded,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  cards: ReviewCard[];
  onGraded?: () => void;
}) {
  if (!open) return null;
  return <ReviewDesk cards={cards} onClose={() => onOpenChange(false)} onGraded={onGraded} />;
}

function ReviewDesk({
  cards,
  onClose,
  onGraded,
}: {
  cards: ReviewCard[];
  onClose: () => void;
  onGraded?: () => void;
}) {
  const { t } = useTranslation();
  const [review, setReview] = useState(() => startReview(cards));
  const [gradeError, setGradeError] = useState<unknown>(null);
  const { order, position, isTurned, reviewed } = review;
  const card = order[position];
  const canGrade = card !== undefined && isGradable(card);

  const turn = () => setReview({ ...review, isTurned: !isTurned });
  const grade = (rating: Rating) => {
    if (!canGrade) return;
    const { sessionId, itemKey } = card;
    invoke('study:grade', { sessionId, itemKey, rating }).then(
      () => {
        setGradeError(null);
        onGraded?.();
      },
      (failure) => {
        setGradeError(failure);
        setReview((review) => afterFailure(review, card));
      },
    );
    setReview(afterGrade(review, rating));
  };
  const step = (by: 1 | -1) => setReview(afterStep(review, by));
  const isLast = position === order.length - 1;
  useReviewKeys({
    enabled: card !== undefined,
    onFlip: turn,
    onGrade: canGrade && isTurned ? grade : undefined,
    onPrev: !canGrade && position > 0 ? () => step(-1) : undefined,
    onNext: !canGrade && !isLast ? () => step(1) : undefined,
  });

  // What was pressed to get here may be gone: the keyboard goes on from the card.
  const face = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each of these the controls are others
  useLayoutEffect(() => {
    if (document.activeElement === document.body) face.current?.focus({ preventScroll: true });
  }, [position, isTurned]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each card begins at the top
  useEffect(() => {
    face.current?.scrollIntoView({ block: 'end' });
  }, [position]);

  return (
    <Desk
      title={t('study.flashcardReview.title')}
      aside={card && `${position + 1} / ${order.length}`}
      below={card && <ProgressLine value={position} total={order.length} />}
      onClose={onClose}
    >
      {Boolean(gradeError) && (
        <FailureSentence of={gradeError} within="study.flashcardReview.gradeFailed" />
      )}
      {card ? (
        <CardOnDesk
          key={keyOf(card)}
          {...{ card, isTurned, face }}
          left={order.length - position - 1}
          onTurn={turn}
          onNote={(note) => setReview((review) => withNote(review, card, note))}
        >
          {!canGrade ? (
            <BrowseBar
              idx={position}
              total={order.length}
              onPrev={() => step(-1)}
              onNext={() => (isLast ? onClose() : step(1))}
            />
          ) : isTurned ? (
            <GradeRow onGrade={grade} />
          ) : (
            <Button className={styles.show} onClick={turn}>
              <Icon name="eye" />
              {t('study.flashcardReview.showAnswer')}
            </Button>
          )}
        </CardOnDesk>
      ) : (
        <ReviewDone reviewed={reviewed} onDone={onClose} />
      )}
    </Desk>
  );
}

/** One card with all that belongs to it. What is opened or asked below it goes when the card goes. */
function CardOnDesk({
  card,
  isTurned,
  face,
  left,
  onTurn,
  onNote,
  children,
}: {
  card: ReviewCard;
  isTurned: boolean;
  face: Ref<HTMLButtonElement>;
  left: number;
  onTurn: () => void;
  onNote: (note: string) => void;
  /** What answers the card. */
  children: ReactNode;
}) {
  const { t } = useTranslation();
  const [isNoting, setIsNoting] = useState(false);
  useEffect(() => {
    if (!isTurned) setIsNoting(false);
  }, [isTurned]);
  const { sessionId, frontImages, backImages } = card;
  const audio = isTurned ? card.backAudio : card.frontAudio;
  // The card turns first; what helps with it follows.
  const isAnswered = useDeferredValue(isTurned) && isTurned && isGradable(card);
  const hasNote = Boolean(card.note?.trim());
  return (
    <>
      <FlashcardFace
        ref={face}
        front={card.front}
        back={card.back}
        flipped={isTurned}
        note={card.note}
        source={card.sessionTitle}
        hint={t('study.flashcardReview.tapToFlip')}
        left={left}
        frontMedia={
          sessionId && frontImages && <CardImages sessionId={sessionId} images={frontImages} />
        }
        backMedia={
          sessionId && backImages && <CardImages sessionId={sessionId} images={backImages} />
        }
        onFlip={onTurn}
      />
      {children}
      <p className={styles.keys}>
        {t(
          isGradable(card)
            ? 'study.flashcardReview.shortcuts'
            : 'study.flashcardReview.shortcutsBrowse',
        )}
      </p>
      {sessionId && audio && <CardAudio sessionId={sessionId} audio={audio} />}
      <div className={styles.under}>
        <CardSource {...card} />
        {isAnswered && !isNoting && !hasNote && (
          <Button variant="ghost" size="sm" onClick={() => setIsNoting(true)}>
            <Icon name="plus" />
            {t('study.flashcardReview.addNote')}
          </Button>
        )}
      </div>
      {isAnswered && (
        <>
          {(isNoting || hasNote) && (
            <CardNote
              card={card}
              autoFocus={isNoting}
              onFocus={() => setIsNoting(true)}
              onSaved={onNote}
              onDone={() => setIsNoting(false)}
            />
          )}
          <CardActions card={card} />
        </>
      )}
    </>
  );
}

export const GRADES = [
  { rating: 1, name: 'again' },
  { rating: 2, name: 'hard' },
  { rating: 3, name: 'good' },
  { rating: 4, name: 'easy' },
] as const;

export function GradeRow({
  onGrade,
  disabled,
}: {
  onGrade: (rating: Rating) => void;
  disabled?: boolean;
}) {
  const { t } = useTranslation();
  return (
    <div className={styles.grades}>
      {GRADES.map(({ rating, name }) => (
        <button
          type="button"
          key={rating}
          data-grade={name}
          title={t(`study.flashcardReview.${name}Hint`)}
          disabled={disabled}
          onClick={() => onGrade(rating)}
        >
          {t(`study.flashcardReview.${name}`)}
          <small>{rating}</small>
        </button>
      ))}
    </div>
  );
}

export function ProgressLine({ value, total }: { value: number; total: number }) {
  const part = total > 0 ? Math.min(1, value / total) : 0;
  return (
    <div className={`progress ${styles.progress}`}>
      <span style={{ width: `${part * 100}%` }} />
    </div>
  );
}

function BrowseBar({
  idx,
  total,
  onPrev,
  onNext,
}: {
  idx: number;
  total: number;
  onPrev: () => void;
  onNext: () => void;
}) {
  const { t } = useTranslation();
  return (
    <div className={styles.browse}>
      <Button variant="outline" size="sm" disabled={idx === 0} onClick={onPrev}>
        <Icon name="chevron-left" />
        {t('study.flashcardReview.previous')}
      </Button>
      <Button size="sm" onClick={onNext}>
        {idx < total - 1 ? (
          <>
            {t('study.flashcardReview.next')}
            <Icon name="chevron-right" />
          </>
        ) : (
          t('study.flashcardReview.done')
        )}
      </Button>
    </div>
  );
}

function ReviewDone({ reviewed, onDone }: { reviewed: number; onDone: () => void }) {
  const { t } = useTranslation();
  return (
    <div className={styles.done}>
      <span>
        <Icon name="check" />
      </span>
      <h2>{t('study.flashcardReview.allDone')}</h2>
      <p>{t('study.flashcardReview.reviewedCount', { count: reviewed })}</p>
      <Button autoFocus onClick={onDone}>
        {t('study.flashcardReview.done')}
      </Button>
    </div>
  );
}
