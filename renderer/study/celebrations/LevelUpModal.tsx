import { type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { badgeTier, badgeXp } from '../../../shared/gamification';
import type { TextKey } from '../../../shared/translations';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogTitle } from '../../ui/Dialog';
import { BadgeMedallion, badgeIcon } from '../BadgeMedallion';
import { Confetti } from './Confetti';
import type { Celebration } from './celebrations';
import styles from './LevelUpModal.module.css';

/** A moment to enjoy: one medal, one button. */
export function LevelUpModal({ item, onDismiss }: { item: Celebration; onDismiss: () => void }) {
  const { t } = useTranslation();
  const button = useRef<HTMLButtonElement>(null);
  return (
    <Dialog open onOpenChange={onDismiss}>
      <DialogContent
        // The next one makes an entrance of its own.
        key={item.kind === 'level' ? item.level : item.badgeId}
        className={styles.card}
        showCloseButton={false}
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          button.current?.focus();
        }}
        // What is open below would take the digits and the space bar for itself.
        onKeyDown={(event) => event.stopPropagation()}
      >
        <Confetti count={90} />
        {item.kind === 'level' ? <Level {...item} /> : <Badge {...item} />}
        <Button ref={button} onClick={onDismiss}>
          {t('gamification.levelUp.continue')}
        </Button>
      </DialogContent>
    </Dialog>
  );
}

function Level({ level, rankKey }: { level: number; rankKey: string }) {
  const { t } = useTranslation();
  return (
    <>
      <BadgeMedallion icon="trophy" tier="gold" size="lg" />
      <p className={styles.kicker}>{t('gamification.levelUp.kicker')}</p>
      <DialogTitle className={styles.level}>
        {t('gamification.levelUp.level', { level })}
      </DialogTitle>
      <p className={styles.rank}>{t(`gamification.rank.${rankKey}` as TextKey)}</p>
    </>
  );
}

function Badge({ badgeId }: { badgeId: string }): ReactNode {
  const { t } = useTranslation();
  const tier = badgeTier(badgeId);
  return (
    <>
      <BadgeMedallion icon={badgeIcon(badgeId)} tier={tier} size="lg" />
      <p className={styles.kicker}>{t('gamification.badgeUnlocked.kicker')}</p>
      <DialogTitle className={styles.name}>
        {t(`gamification.badge.${badgeId}.name` as TextKey)}
      </DialogTitle>
      <p className={styles.rank}>{t(`gamification.badge.${badgeId}.desc` as TextKey)}</p>
      <p className={styles.tier}>
        {t(`gamification.tier.${tier}`)}
        <span>{t('gamification.reward.xp', { xp: badgeXp(badgeId) })}</span>
      </p>
    </>
  );
}
