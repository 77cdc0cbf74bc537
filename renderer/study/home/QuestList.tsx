import { useTranslation } from 'react-i18next';
import type { DailyQuests } from '../../../shared/gamification';
import type { TextKey } from '../../../shared/translations';
import { Icon } from '../../ui/Icon';
import { LedgerEntry } from './LedgerEntry';
import styles from './QuestList.module.css';

export function QuestList({ quests }: { quests: DailyQuests }) {
  const { t } = useTranslation();
  return (
    <LedgerEntry title={t('gamification.quests.title')}>
      <ul className={styles.quests}>
        {quests.items.map(({ id, completedAt, progress, target, xpReward }) => {
          const isDone = completedAt !== null;
          const percent = Math.min(100, Math.round((progress / target) * 100));
          return (
            <li key={id} data-done={isDone || undefined}>
              <span className={styles.tick}>{isDone && <Icon name="check" />}</span>
              <b>{t(`gamification.quest.${id}.name` as TextKey)}</b>
              <small>{t('gamification.quests.reward', { xp: xpReward })}</small>
              <div className="progress">
                <span style={{ width: `${Math.max(percent, 3)}%` }} />
              </div>
              <span className={styles.count}>
                {Math.min(progress, target)}/{target}
              </span>
            </li>
          );
        })}
      </ul>
    </LedgerEntry>
  );
}
