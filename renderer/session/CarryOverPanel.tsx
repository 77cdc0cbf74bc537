import { useTranslation } from 'react-i18next';
import type { CarriedTask } from '../../shared/contracts/sessionItems';
import { formatHoursAgo } from '../data/format';
import styles from './CarryOverPanel.module.css';

const age = (startedAt: string) => formatHoursAgo(startedAt).replace(/^(?=.)/, ', ');

/** Open tasks of earlier meetings in the same folder. */
export function CarryOverPanel({
  items,
  onOpenSession,
}: {
  items: CarriedTask[];
  onOpenSession: (sessionId: string) => void;
}) {
  const { t } = useTranslation();
  return (
    <section className={styles.panel}>
      <h2>
        {t('session.carryOver.title')} <small>{items.length}</small>
      </h2>
      {items.map((item) => (
        <button
          type="button"
          key={`${item.sourceSessionId} ${item.taskId}`}
          className={styles.row}
          title={t('session.carryOver.from', { title: item.sourceTitle })}
          onClick={() => onOpenSession(item.sourceSessionId)}
        >
          <span>
            {item.title} {item.assignee && <small>@{item.assignee}</small>}{' '}
            {item.deadline && <small>{item.deadline}</small>}
          </span>
          <small>
            <span>{item.sourceTitle}</span>
            {age(item.sourceStartedAt)}
          </small>
        </button>
      ))}
    </section>
  );
}
