import { useTranslation } from 'react-i18next';
import type { EnrichedRelationWire, RelationTypeWire } from '../../../shared/records';
import type { RelationProperties } from '../../../shared/relations';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import { Icon } from '../../ui/Icon';
import directory from '../directory.module.css';
import { setEntityDrag } from '../entityDrag';
import { Face } from '../Portrait';
import styles from './relations.module.css';
import { verbsOf } from './relationTypes';

/** One relation: who or what is at its other end, what binds them, and since when. */
export function RelationChip({
  rel,
  type,
  onOpen,
  onEdit,
}: {
  rel: EnrichedRelationWire;
  type?: RelationTypeWire;
  onOpen: () => void;
  onEdit: () => void;
}) {
  const { t } = useTranslation();
  const { relation, otherKind, otherId, otherName, otherImage, sharedSessions } = rel;
  const { properties = {} } = relation;
  const facts = [yearsOf(properties), sharedSessions && `${sharedSessions}×`];
  return (
    <li
      className={styles.relation}
      draggable
      onDragStart={(event) =>
        setEntityDrag(event, { kind: otherKind, id: otherId, name: otherName })
      }
    >
      <button type="button" onClick={onOpen}>
        <Face kind={otherKind} name={otherName} picture={otherImage} />
        <b>{otherName}</b>
        <span className={cn('word', `hue-${type?.color ?? 'sky'}`)}>
          {properties.role || verbsOf(rel, type).verb}
        </span>
        <span>{facts.filter(Boolean).join(' · ')}</span>
      </button>
      <Button
        variant="ghost"
        size="icon-xs"
        className={directory.onHover}
        title={t('relations.editRelation')}
        aria-label={`${t('relations.editRelation')}: ${otherName}`}
        onClick={onEdit}
      >
        <Icon name="settings" />
      </Button>
    </li>
  );
}

/** "2023–2025", "2023" for what lasts, "…2025" for what has ended some time. */
export function yearsOf({ since, until }: RelationProperties): string {
  if (!until) return since ? formatYear(since) : '';
  return since ? `${formatYear(since)}–${formatYear(until)}` : `…${formatYear(until)}`;
}

/** People may have written something else than a date. */
function formatYear(text: string): string {
  return /^\d{4}/.exec(text)?.[0] ?? text;
}
