import { useTranslation } from 'react-i18next';
import { withoutSign } from '../../data/format';
import { Done } from '../../parts/Done';
import type { NewDeck } from './useAddMaterial';

export function DeckReady({ deck }: { deck: NewDeck }) {
  const { t } = useTranslation();
  const { cardCount, gamification, skippedMedia, lesson } = deck;
  const text = lesson ? 'gamification.add.lessonDone' : 'gamification.add.deckReady';
  return (
    <Done title={withoutSign(t(text, { count: cardCount }))}>
      {!!gamification?.xpGained && (
        <span>{t('gamification.reward.xp', { xp: gamification.xpGained })}</span>
      )}
      {!!skippedMedia && <p>{t('gamification.add.ankiMediaSkipped', { count: skippedMedia })}</p>}
    </Done>
  );
}
