import { type RefObject, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { sessionsBus } from '../../data/sessionsBus';
import type { PlayerApi } from '../../player/playerApi';
import { FlashcardReviewDialog } from '../../study/cards/FlashcardReviewDialog';
import type { ReviewCard } from '../../study/cards/review';
import { NewCardDialog } from '../../study/material/NewCardDialog';
import { QuizLauncher } from '../../study/quiz/QuizLauncher';
import { Button } from '../../ui/Button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../ui/DropdownMenu';
import { Icon } from '../../ui/Icon';
import styles from './overview.module.css';

/** The ways to learn a lecture by remembering it. */
export function TestYourselfCard({
  sessionId,
  extractionId,
  lensId,
  genLang,
  cards,
  playerApiRef,
}: {
  sessionId: string;
  extractionId: string;
  lensId: string;
  genLang: string | undefined;
  cards: ReviewCard[];
  playerApiRef: RefObject<PlayerApi | null>;
}) {
  const { t } = useTranslation();
  const [isReviewing, setIsReviewing] = useState(false);
  const [newCard, setNewCard] = useState<{ isOpen: boolean; atSec?: number }>({ isOpen: false });
  // The moment that the user thinks of, however far the player goes on.
  const writeCard = () =>
    setNewCard({ isOpen: true, atSec: playerApiRef.current?.getCurrentSec() });
  return (
    <section className={styles.test}>
      <h2>
        <Icon name="graduation-cap" />
        {t('study.testYourself.title')}
      </h2>
      <p>{t('study.testYourself.subtitle')}</p>
      <QuizLauncher
        scope={{ kind: 'session', sessionId, extractionId, lensId }}
        genLang={genLang}
        trigger={(open) => (
          <Button variant="primary" onClick={open}>
            {t('study.testYourself.startQuiz')}
          </Button>
        )}
      />
      {cards.length > 0 ? (
        <div className={styles.split}>
          <Button variant="outline" onClick={() => setIsReviewing(true)}>
            {t('study.testYourself.reviewFlashcards', { count: cards.length })}
          </Button>
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button
                variant="outline"
                aria-label={t('study.testYourself.cardMenu')}
                title={t('study.testYourself.cardMenu')}
              >
                <Icon name="chevron-down" />
              </Button>
            </DropdownMenuTrigger>
            <DropdownMenuContent align="end">
              <DropdownMenuItem onSelect={writeCard}>
                {t('study.testYourself.createCard')}
              </DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
        </div>
      ) : (
        <Button variant="outline" onClick={writeCard}>
          {t('study.testYourself.createCard')}
        </Button>
      )}
      <FlashcardReviewDialog open={isReviewing} onOpenChange={setIsReviewing} cards={cards} />
      <NewCardDialog
        open={newCard.isOpen}
        onOpenChange={(isOpen) => setNewCard({ ...newCard, isOpen })}
        lecture={{ sessionId }}
        currentTimeSec={newCard.atSec}
        onCreated={() => sessionsBus.emit(sessionId)}
      />
    </section>
  );
}
