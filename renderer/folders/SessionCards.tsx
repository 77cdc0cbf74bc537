import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { can } from '../../shared/editions';
import type { SessionListItem } from '../../shared/records';
import { invoke } from '../data/bridge';
import { askToDelete } from '../data/confirmations';
import { formatDateTime } from '../data/format';
import { useNavigate } from '../data/navigation';
import { sessionsBus } from '../data/sessionsBus';
import { FailureLine } from '../parts/FailureLine';
import { SessionPicture } from '../parts/SessionPicture';
import { useRecording } from '../recording/context';
import { Icon } from '../ui/Icon';
import { lazily } from '../ui/lazily';
import { InPieces } from '../ui/WhenNear';
import styles from './SessionCards.module.css';

/** With its neighbours in the same row. */
const CARD_PX = 110;

const ShareLessonDialog = lazily(
  async () => (await import('../lessons/ShareLessonDialog')).ShareLessonDialog,
);

/** Sessions as pictures. Lectures can be shared from here. */
export function SessionCards({ items }: { items: SessionListItem[] }) {
  const [shared, setShared] = useState<{ sessionId: string; title: string } | null>(null);
  return (
    <div className={styles.groups}>
      {shared && <ShareLessonDialog {...shared} onClose={() => setShared(null)} />}
      <InPieces items={items} size={12} height={CARD_PX}>
        {(piece) => (
          <div className={styles.cards}>
            {piece.map((item) => (
              <SessionCard key={item.session.id} item={item} onShare={setShared} />
            ))}
          </div>
        )}
      </InPieces>
    </div>
  );
}

const TAGS_SHOWN = 4;

function SessionCard({
  item,
  onShare,
}: {
  item: SessionListItem;
  onShare: (lesson: { sessionId: string; title: string }) => void;
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const { sessionInfo } = useRecording();
  const { id: sessionId, title, startedAt, favorite = false, tags = [], space } = item.session;
  const isRunning = sessionInfo?.id === sessionId;
  const star = t(favorite ? 'workspace.unfavorite' : 'workspace.favorite');
  const [failure, setFailure] = useState<unknown>(null);
  const card = useRef<HTMLElement>(null);
  const remove = async () => {
    if (!(await askToDelete(t('workspace.deleteConfirm', { title })))) return;
    setFailure(null);
    try {
      await invoke('sessions:delete', { sessionId, scope: 'all' });
    } catch (error) {
      setFailure(error);
      return;
    }
    // The focus goes on to a neighbour, or it would go with the card.
    const neighbour = card.current?.nextElementSibling ?? card.current?.previousElementSibling;
    if (card.current?.contains(document.activeElement)) neighbour?.querySelector('button')?.focus();
    sessionsBus.emit();
  };
  const changeFavorite = () => {
    setFailure(null);
    invoke('sessions:setFavorite', { sessionId, favorite: !favorite }).then(
      () => sessionsBus.emit(sessionId),
      setFailure,
    );
  };
  return (
    <article ref={card} className={styles.card}>
      <div className={styles.picture}>
        <SessionPicture item={item} />
      </div>
      <button type="button" className={styles.title} onClick={() => openSession(sessionId)}>
        {title}
      </button>
      <time dateTime={startedAt}>{formatDateTime(startedAt)}</time>
      {tags.length > 0 && (
        <span className={styles.tags}>
          {tags.slice(0, TAGS_SHOWN).map((tag) => (
            <span className="tag" key={tag}>
              {tag}
            </span>
          ))}
          {tags.length > TAGS_SHOWN && <small>+{tags.length - TAGS_SHOWN}</small>}
        </span>
      )}
      <button
        type="button"
        className={styles.star}
        aria-pressed={favorite}
        title={star}
        aria-label={`${star}: ${title}`}
        onClick={changeFavorite}
      >
        <Icon name="star" className={favorite ? 'icon-solid' : undefined} />
      </button>
      {space === 'study' && can('shareLinks') && !isRunning && (
        <button
          type="button"
          className={styles.share}
          title={t('share.send.tooltip')}
          aria-label={`${t('share.send.title')}: ${title}`}
          onClick={() => onShare({ sessionId, title })}
        >
          <Icon name="send" />
        </button>
      )}
      {!isRunning && (
        <button
          type="button"
          className={styles.bin}
          title={t('workspace.deleteRecording')}
          aria-label={`${t('workspace.deleteRecording')}: ${title}`}
          onClick={() => void remove()}
        >
          <Icon name="trash" />
        </button>
      )}
      {Boolean(failure) && <FailureLine of={failure} />}
    </article>
  );
}
