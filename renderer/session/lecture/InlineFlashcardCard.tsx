import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { CardAudio, CardImages } from '../../parts/CardMedia';
import { FlashcardFace } from '../../study/cards/FlashcardFace';
import { FlashcardReviewDialog } from '../../study/cards/FlashcardReviewDialog';
import { keyOf, type ReviewCard } from '../../study/cards/review';
import { Button } from '../../ui/Button';
import styles from './overview.module.css';

/** The cards of a lecture one at a time, to leaf through without grades. */
export function InlineFlashcardCard({ cards }: { cards: ReviewCard[] }) {
  const { t } = useTranslation();
  const [position, setPosition] = useState(0);
  const [isTurned, setIsTurned] = useState(false);
  const [isReviewing, setIsReviewing] = useState(false);
  const at = position % cards.length;
  const card = cards[at];
  if (!card) return null;
  const { sessionId, frontImages, backImages } = card;
  const audio = isTurned ? card.backAudio : card.frontAudio;
  const turn = () => setIsTurned(!isTurned);
  return (
    <section className={styles.inline}>
      <header>
        <h2 className="sentence">{t('study.overview.flashcards')}</h2>
        <span>
          {at + 1} / {cards.length}
        </span>
      </header>
      <FlashcardFace
        key={keyOf(card)}
        size="inline"
        front={card.front}
        back={card.back}
        flipped={isTurned}
        left={cards.length - at - 1}
        onFlip={turn}
        frontMedia={
          sessionId && frontImages && <CardImages sessionId={sessionId} images={frontImages} />
        }
        backMedia={
          sessionId && backImages && <CardImages sessionId={sessionId} images={backImages} />
        }
      />
      {sessionId && audio && <CardAudio sessionId={sessionId} audio={audio} />}
      <div className={styles.controls}>
        <Button variant="outline" size="sm" onClick={turn}>
          {t(isTurned ? 'study.inlineCards.showQuestion' : 'study.inlineCards.showAnswer')}
        </Button>
        <Button
          size="sm"
          onClick={() => {
            setPosition(at + 1);
            setIsTurned(false);
          }}
        >
          {t('study.inlineCards.next')}
        </Button>
        <Button variant="ghost" size="sm" onClick={() => setIsReviewing(true)}>
          {t('study.inlineCards.reviewAll')}
        </Button>
      </div>
      <FlashcardReviewDialog open={isReviewing} onOpenChange={setIsReviewing} cards={cards} />
    </section>
  );
}
