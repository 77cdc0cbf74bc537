import { type MouseEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  type CardMedia,
  cardMediaFromFields,
  type CardSource as Source,
} from '../../shared/cardSources';
import type { GenericArtifactItemWire } from '../../shared/records';
import { CardAudio, CardImages } from '../parts/CardMedia';
import { CardText } from '../parts/CardText';
import { CardSource } from '../study/cards/CardSource';
import { InPieces } from '../ui/WhenNear';
import styles from './artifacts.module.css';

const CARD_PX = 60; // with its neighbours in the same row

/** All cards of a deck, to be turned where they lie. */
export function FlashcardGrid({
  items,
  sessionId,
  resolveSource,
}: {
  items: Pick<GenericArtifactItemWire, 'id' | 'fields' | 'sources'>[];
  sessionId?: string;
  resolveSource?: (sources?: string[]) => Source;
}) {
  return (
    <div className={styles.deck}>
      <InPieces items={items} size={60} height={CARD_PX}>
        {(piece) => (
          <div className={styles.cards}>
            {piece.map(({ id, fields, sources }) => (
              <Flashcard
                key={id}
                front={fields.front ?? ''}
                back={fields.back ?? ''}
                media={cardMediaFromFields(fields)}
                sessionId={sessionId}
                {...resolveSource?.(sources)}
              />
            ))}
          </div>
        )}
      </InPieces>
    </div>
  );
}

export function Flashcard({
  front,
  back,
  media,
  sessionId,
  ...source
}: Source & { front: string; back: string; media: CardMedia; sessionId?: string }) {
  const { t } = useTranslation();
  const [isTurned, setIsTurned] = useState(false);
  const images = isTurned ? media.backImages : media.frontImages;
  const audio = isTurned ? media.backAudio : media.frontAudio;
  return (
    <div className={styles.card} data-turned={isTurned || undefined}>
      <button
        type="button"
        aria-live="polite"
        onClick={({ target }: MouseEvent<HTMLElement>) =>
          // A link in its text leads where it says.
          (target as Element).closest('a') || setIsTurned(!isTurned)
        }
      >
        <small>{t(isTurned ? 'session.readings.answer' : 'session.readings.question')}</small>
        <CardText text={isTurned ? back : front} />
        {sessionId && images && <CardImages sessionId={sessionId} images={images} />}
      </button>
      {sessionId && audio && <CardAudio sessionId={sessionId} audio={audio} />}
      <div className={styles.source}>
        <CardSource sessionId={sessionId} {...source} />
      </div>
    </div>
  );
}
