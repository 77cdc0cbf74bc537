import { useTranslation } from 'react-i18next';
import type { DirectoryAggregate } from '../../../shared/contracts/directory';
import { formatRelative } from '../../data/format';
import { cn } from '../../ui/cn';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import { CardExpansion } from './CardExpansion';
import styles from './cards.module.css';
import { EntityCard, type EntityCardProps } from './EntityCard';

export function ProjectCard(props: EntityCardProps) {
  const { t } = useTranslation();
  const { entry, directory } = props;
  const isOpen = directory.isOpen(entry);
  return (
    <EntityCard
      {...props}
      isOpen={isOpen}
      onSession={(sessionId) => void directory.addSession(entry, sessionId)}
      facts={
        entry.aliases && (
          <span className={styles.also}>
            {t('entity.alsoPrefix')} {entry.aliases.join(', ')}
          </span>
        )
      }
    >
      <button
        type="button"
        className={styles.figures}
        title={t(isOpen ? 'entity.collapse' : 'entity.expand')}
        aria-expanded={isOpen}
        onClick={() => directory.toggle(entry)}
      >
        <Figures of={directory.figuresOf(entry)} />
        <Icon name="chevron-down" />
      </button>
      {isOpen && (
        <CardExpansion project={entry} onLink={(person) => directory.link(entry, person)} />
      )}
    </EntityCard>
  );
}

function Figures({ of }: { of: DirectoryAggregate | undefined }) {
  const { t } = useTranslation();
  if (!of) return [1, 2, 3].map((place) => <i key={place} className={styles.waiting} />);
  return (
    <>
      <Figure icon="calendar" value={of.meetings} label={t('entity.stats.meetings')} />
      <Figure icon="users" value={of.people} label={t('entity.stats.people')} />
      <Figure icon="link" value={of.relations} label={t('entity.stats.relations')} />
      {of.lastActivityAt && (
        <time title={t('entity.lastActiveTitle')}>
          {t('entity.lastActive', { when: formatRelative(of.lastActivityAt) })}
        </time>
      )}
    </>
  );
}

function Figure({ icon, value, label }: { icon: IconName; value: number; label: string }) {
  return (
    <span className={cn(value === 0 && styles.zero)} title={label}>
      <Icon name={icon} />
      <span className="visually-hidden">{label} </span>
      {value}
    </span>
  );
}
