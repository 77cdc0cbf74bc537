import { useTranslation } from 'react-i18next';
import { BADGES, type GamificationProfile } from '../../../shared/gamification';
import type { TextKey } from '../../../shared/translations';
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from '../../ui/Tooltip';
import { BadgeMedallion, badgeIcon } from '../BadgeMedallion';
import styles from './BadgeShelf.module.css';
import { LedgerEntry } from './LedgerEntry';

const TOOLTIP_AFTER_MS = 120;

/** Every badge there is. Those to come say how they are earned. */
export function BadgeShelf({ owned }: { owned: GamificationProfile['badges'] }) {
  const { t } = useTranslation();
  const unlocked = BADGES.filter(({ id }) => id in owned).length;
  return (
    <LedgerEntry
      title={t('gamification.badges.title')}
      count={t('gamification.badges.count', { unlocked, total: BADGES.length })}
    >
      <TooltipProvider delayDuration={TOOLTIP_AFTER_MS}>
        <ul className={styles.shelf}>
          {BADGES.map(({ id, tier }) => {
            const name = t(`gamification.badge.${id}.name` as TextKey);
            return (
              <li key={id}>
                <Tooltip>
                  <TooltipTrigger aria-label={name}>
                    <BadgeMedallion icon={badgeIcon(id)} tier={tier} locked={!(id in owned)} />
                  </TooltipTrigger>
                  <TooltipContent className={styles.about} sideOffset={4}>
                    <b>{name}</b>
                    <span>{t(`gamification.badge.${id}.desc` as TextKey)}</span>
                    <small>{t(`gamification.tier.${tier}`)}</small>
                  </TooltipContent>
                </Tooltip>
              </li>
            );
          })}
        </ul>
      </TooltipProvider>
    </LedgerEntry>
  );
}
