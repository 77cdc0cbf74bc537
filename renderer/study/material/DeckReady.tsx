import { useTranslation } from 'react-i18next';
import { withoutSign } from '../../data/format';
import { Icon } from '../../ui/Icon';
import styles from './dialogs.module.css';
import type { NewDeck } from './useAddMaterial';

export function DeckReady({ deck }: { deck: NewDeck }) {
  const { t } = useTranslation();
  const { cardCount, gamification, skippedMedia, lesson } = deck;
  const text = lesson ? 'gamification.add.lessonDone' : 'gamification.add.deckReady';
  return (
    <div className={styles.done} role="status">
      <Icon name="check" />
      <b>{withoutSign(t(text, { count: cardCount }))}</b>
      {!!gamification?.xpGained && (
        <span>{t('gamification.reward.xp', { xp: gamification.xpGained })}</span>
      )}
      {!!skippedMedia && <p>{t('gamification.add.ankiMediaSkipped', { count: skippedMedia })}</p>}
    </div>
  );
}
