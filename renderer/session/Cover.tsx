import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SessionListItem } from '../../shared/records';
import { SESSION_DRAG_MIME } from '../data/dragTypes';
import { SessionPicture } from '../parts/SessionPicture';
import styles from './header.module.css';
import { PlayerToggleButton } from './PlayerToggleButton';
import { SessionThumbnailEditor } from './SessionThumbnailEditor';
import type { PlayerToggle } from './usePlayerPlace';

/** The session's picture, to be dragged onto a folder. Without one it is a bound book with a label. */
export function Cover({
  item,
  playerToggle,
}: {
  item: SessionListItem;
  /** Where the player is opened from here. */
  playerToggle: PlayerToggle | null;
}) {
  const { t } = useTranslation();
  const [isDragged, setIsDragged] = useState(false);
  const [isEditing, setIsEditing] = useState(false);
  const { session } = item;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: "Move to folder" does the same by keyboard
    <div
      className={styles.cover}
      draggable
      data-dragged={isDragged || undefined}
      onDragStart={({ dataTransfer }) => {
        dataTransfer.setData(SESSION_DRAG_MIME, session.id);
        dataTransfer.setData('text/plain', session.title);
        dataTransfer.effectAllowed = 'move';
        setIsDragged(true);
      }}
      onDragEnd={() => setIsDragged(false)}
    >
      <SessionPicture item={item} />
      {playerToggle && <PlayerToggleButton toggle={playerToggle} className={styles.coverToggle} />}
      <button
        type="button"
        className={playerToggle ? styles.coverStrip : styles.coverEdit}
        title={playerToggle ? undefined : t('session.cover.dragOrEdit')}
        onClick={() => setIsEditing(true)}
      >
        <span>{t('session.cover.edit')}</span>
      </button>
      {isEditing && <SessionThumbnailEditor item={item} onClose={() => setIsEditing(false)} />}
    </div>
  );
}
