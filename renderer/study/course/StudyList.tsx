import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { StudyGroup } from '../../../shared/contracts/folders';
import { type ArtifactType, artifactTypeName } from '../../data/artifactTypes';
import { formatMoment } from '../../data/format';
import { ArtifactFields } from '../../parts/ArtifactFields';
import { CardText } from '../../parts/CardText';
import { FailureLine } from '../../parts/FailureLine';
import { toPlainText } from '../../parts/plainText';
import { useExplore } from '../../parts/useExplore';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '../../ui/Dialog';
import { leadFocusTo } from '../../ui/focus';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import { InPieces } from '../../ui/WhenNear';
import { exploreKindFor, headOf, relatedFor, type StudyItem, textOf } from './course';
import styles from './items.module.css';

interface Surroundings {
  /** Of the whole course, for what belongs together. */
  allGroups: StudyGroup[];
  types: ArtifactType[];
  onOpenSession: (sessionId: string, seekSec?: number) => void;
}

/** All items of one type in a course. It is open while there is a group. */
export function BrowseListDialog({
  group,
  onClose,
  ...around
}: Surroundings & { group: StudyGroup | undefined; onClose: () => void }) {
  const { t } = useTranslation();
  return (
    <Dialog open={group !== undefined} onOpenChange={(open) => open || onClose()}>
      {group && (
        <DialogContent className={styles.dialog} aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle className="sentence">
              {artifactTypeName(group.artifactTypeId, around.types, t)}
            </DialogTitle>
          </DialogHeader>
          <StudyList typeId={group.artifactTypeId} items={group.items} {...around} />
        </DialogContent>
      )}
    </Dialog>
  );
}

const ITEM_PX = 70; // with its neighbour in the same row

export function StudyList({
  typeId,
  items,
  ...around
}: Surroundings & { typeId: string; items: StudyItem[] }) {
  return (
    <InPieces items={items} height={ITEM_PX}>
      {(piece) => (
        <ul className={styles.list}>
          {piece.map((item) => (
            <StudyListItem key={item.id} item={item} typeId={typeId} {...around} />
          ))}
        </ul>
      )}
    </InPieces>
  );
}

/** One item, with the way to its moment, more about it, and what else was said then. */
function StudyListItem({
  item,
  typeId,
  allGroups,
  types,
  onOpenSession,
}: Surroundings & { item: StudyItem; typeId: string }) {
  const { t } = useTranslation();
  const [isExpanded, setIsExpanded] = useState(false);
  const type = types.find(({ id }) => id === typeId);
  const kind = exploreKindFor(type?.id);
  const { answer, isBusy, failure, explore } = useExplore(item.sessionId);
  const related = relatedFor(item, typeId, allGroups);
  return (
    <li>
      {type && <ArtifactFields type={type} fields={item.fields} />}
      <div className={styles.tools}>
        <SourceLink item={item} onOpenSession={onOpenSession} />
        {type && kind && answer === null && (
          <Button
            variant="outline"
            size="xs"
            disabled={isBusy}
            onClick={() => void explore(textOf(item, type), kind)}
          >
            {t(isBusy ? 'folder.exploring' : 'folder.explore')}
          </Button>
        )}
      </div>
      {Boolean(failure) && <FailureLine of={failure} otherwise="folder.exploreError" />}
      {answer !== null && (
        // It has taken the place of the button.
        <div ref={leadFocusTo} tabIndex={-1} className={styles.answer}>
          <CardText text={answer} />
        </div>
      )}
      {related.length > 0 && (
        <div className={styles.related}>
          <button
            type="button"
            aria-expanded={isExpanded}
            onClick={() => setIsExpanded(!isExpanded)}
          >
            <Icon name={isExpanded ? 'chevron-down' : 'chevron-right'} />
            {t('folder.relatedCount', { count: related.length })}
          </button>
          {isExpanded &&
            related.map(({ item: other, artifactTypeId }) => (
              <button
                type="button"
                key={`${artifactTypeId} ${other.id}`}
                title={t('folder.jumpToSource')}
                onClick={() => onOpenSession(other.sessionId, other.atSec)}
              >
                <small>{artifactTypeName(artifactTypeId, types, t)}</small>
                {toPlainText(
                  headOf(
                    other,
                    types.find(({ id }) => id === artifactTypeId),
                  ),
                )}
              </button>
            ))}
        </div>
      )}
    </li>
  );
}

export function SourceLink({
  item: { sessionId, sessionTitle, atSec },
  onOpenSession,
}: {
  item: StudyItem;
  onOpenSession: Surroundings['onOpenSession'];
}) {
  const { t } = useTranslation();
  return (
    <button
      type="button"
      className={styles.source}
      title={t('folder.jumpToSource')}
      onClick={() => onOpenSession(sessionId, atSec)}
    >
      <Icon name="play" />
      <span>{sessionTitle}</span>
      {atSec !== undefined && <time>· {formatMoment(atSec)}</time>}
    </button>
  );
}

const ICONS: Partial<Record<string, IconName>> = {
  topics: 'topics',
  key_concepts: 'book',
  flashcards: 'flashcards',
  open_questions: 'speech',
};

export function ArtifactIcon({ typeId }: { typeId: string }) {
  return <Icon name={ICONS[typeId] ?? 'help'} />;
}
