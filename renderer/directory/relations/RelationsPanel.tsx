import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ENTITY_KINDS } from '../../../shared/choices';
import type { EntityProfile } from '../../../shared/contracts/directory';
import type { EnrichedRelationWire } from '../../../shared/records';
import type { EntityKind } from '../../../shared/relations';
import type { TextKey } from '../../../shared/translations';
import { useNavigate } from '../../data/navigation';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import { ErrorLine } from '../../ui/messages';
import directory from '../directory.module.css';
import { canRelate, useDrop } from '../entityDrag';
import type { EntityRef } from '../entries';
import { useFlash } from '../useFlash';
import { Acquaintance, Fold } from './Acquaintances';
import { LinkPicker } from './LinkPicker';
import { RelationChip } from './RelationChip';
import { RelationEditPopover } from './RelationEditPopover';
import styles from './relations.module.css';
import { useRelationTypes } from './relationTypes';

const HEADINGS: Record<EntityKind, TextKey> = {
  person: 'nav.people',
  organisation: 'nav.organisations',
  project: 'nav.projects',
};

/**
 * The part of a record's page that shows what it is tied to, and whom its meetings bring near.
 * `onChanged` reads the page again, and resolves when that is shown.
 */
export function RelationsPanel({
  self,
  profile: { relations, coMeetingPeople, secondDegreePeople },
  onChanged,
}: {
  self: EntityRef;
  profile: Pick<EntityProfile, 'relations' | 'coMeetingPeople' | 'secondDegreePeople'>;
  onChanged: () => Promise<void>;
}) {
  const { t } = useTranslation();
  const { openEntity } = useNavigate();
  const { types } = useRelationTypes();
  /** Null while nothing is being linked; without `other` it is chosen first. */
  const [linking, setLinking] = useState<{ other?: EntityRef } | null>(null);
  const [edited, setEdited] = useState<EnrichedRelationWire | null>(null);
  const [refused, refuse] = useFlash<string>(4000);
  const { isOver, target } = useDrop({
    onRecord: (dropped) => {
      if (canRelate(self, dropped)) setLinking({ other: dropped });
      else refuse(t('relations.cantLinkSelf', { kind: t(`nav.${self.kind}`) }));
    },
  });

  const related = new Set(relations.map((one) => `${one.otherKind} ${one.otherId}`));
  const isEmpty = [relations, coMeetingPeople, secondDegreePeople].every(
    (list) => list.length === 0,
  );
  return (
    <section className={cn(directory.part, styles.panel, isOver && directory.dropHere)} {...target}>
      <h2>{t('relations.title')}</h2>
      <div className={cn(directory.tools, styles.tools)}>
        <span>{t('relations.dropToLink')}</span>
        <Button variant="neutral" size="sm" onClick={() => setLinking({})}>
          {t('relations.linkButton')}
        </Button>
      </div>
      {refused && <ErrorLine>{refused}</ErrorLine>}
      {isEmpty && <p className="field-help">{t('relations.empty', { name: self.name })}</p>}

      {ENTITY_KINDS.map((kind) => {
        const ofKind = relations.filter(({ otherKind }) => otherKind === kind);
        if (ofKind.length === 0) return null;
        return [
          <h3 key={`${kind} heading`}>{t(HEADINGS[kind])}</h3>,
          <ul key={kind} className={styles.relations}>
            {ofKind.map((rel) => (
              <RelationChip
                key={rel.relation.id}
                rel={rel}
                type={types.find(({ id }) => id === rel.relation.type)}
                onOpen={() => openEntity(kind, rel.otherId)}
                onEdit={() => setEdited(rel)}
              />
            ))}
          </ul>,
        ];
      })}

      <Fold
        label={t('relations.coMeetingPeople')}
        count={coMeetingPeople.length}
        startsOpen={self.kind === 'project'}
      >
        {coMeetingPeople.map(({ personId: id, name, photo, sharedSessions }) => (
          <Acquaintance
            key={id}
            name={name}
            photo={photo}
            fact={`${sharedSessions}×`}
            onOpen={() => openEntity('person', id)}
            onLink={
              related.has(`person ${id}`)
                ? undefined
                : () => setLinking({ other: { kind: 'person', id, name } })
            }
          />
        ))}
      </Fold>
      <Fold
        label={t('relations.reachableVia')}
        count={secondDegreePeople.length}
        startsOpen={self.kind === 'person'}
      >
        {secondDegreePeople.map(({ personId: id, name, photo, via }) => (
          <Acquaintance
            key={id}
            name={name}
            photo={photo}
            fact={t('relations.via', { name: via.bridgeName })}
            onOpen={() => openEntity('person', id)}
          />
        ))}
      </Fold>

      {linking && (
        <LinkPicker
          self={self}
          preselected={linking.other}
          onLinked={onChanged}
          onClose={() => setLinking(null)}
        />
      )}
      {edited && (
        <RelationEditPopover edge={edited} onChanged={onChanged} onClose={() => setEdited(null)} />
      )}
    </section>
  );
}
