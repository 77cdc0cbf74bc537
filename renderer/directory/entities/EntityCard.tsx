import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from '../../data/navigation';
import { ToolButton } from '../../parts/ToolButton';
import { cn } from '../../ui/cn';
import shared from '../directory.module.css';
import { setEntityDrag, useDrop } from '../entityDrag';
import type { DirectoryEntry } from '../entries';
import styles from './cards.module.css';
import type { EntityDirectory } from './useEntityDirectory';

export interface EntityCardProps {
  entry: DirectoryEntry;
  directory: EntityDirectory;
  onEdit: (entry: DirectoryEntry) => void;
}

/** An organisation or a project in the list: to open, to edit, to drag, and to drop others on. */
export function EntityCard({
  entry,
  directory,
  onEdit,
  onSession,
  isOpen,
  facts,
  children,
}: EntityCardProps & {
  /** Absent where no sessions can be dropped. */
  onSession?: (sessionId: string) => void;
  isOpen?: boolean;
  /** Below the name, and like it to press. */
  facts: ReactNode;
  children?: ReactNode;
}) {
  const { t } = useTranslation();
  const { openEntity } = useNavigate();
  const { isOver, target } = useDrop({
    onRecord: (dropped) => directory.link(entry, dropped),
    onSession,
  });
  const { kind, id, name } = entry;
  const linkedText = directory.linkedTextOf(entry);
  return (
    <li
      className={cn(styles.card, isOpen && styles.open, isOver && shared.dropHere)}
      draggable
      onDragStart={(event) => setEntityDrag(event, entry)}
      {...target}
    >
      <button type="button" className={styles.entry} onClick={() => openEntity(kind, id)}>
        <b>{name}</b>
        {facts}
      </button>
      {linkedText && (
        <span className={shared.linked} role="status">
          {linkedText}
        </span>
      )}
      {children}
      <ToolButton
        icon="pen"
        className={cn(shared.onHover, styles.edit)}
        title={t('common.edit')}
        aria-label={`${t('common.edit')}: ${name}`}
        onClick={() => onEdit(entry)}
      />
    </li>
  );
}
