import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EntityKind } from '../../shared/relations';
import type { TextKey } from '../../shared/translations';
import { useNavigate } from '../data/navigation';
import { anySession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import styles from './directory.module.css';
import { EntryEditor } from './editor/EntryEditor';
import { setEntityDrag, useDrop } from './entityDrag';
import { type DirectoryEntry, isGone, type Profile, readProfile } from './entries';
import { Portrait } from './Portrait';
import { RelationsPanel } from './relations/RelationsPanel';

const TEXTS: Record<
  EntityKind,
  { list: 'people' | 'organisations' | 'projects'; back: TextKey; notFound: TextKey }
> = {
  person: { list: 'people', back: 'person.backToPeople', notFound: 'person.notFound' },
  organisation: {
    list: 'organisations',
    back: 'entity.backToOrganisations',
    notFound: 'entity.notFound',
  },
  project: { list: 'projects', back: 'entity.backToProjects', notFound: 'entity.notFound' },
};

/** The page of one record: who or what it is, its relations, and below them what `children` show. */
export function RecordPage({
  kind,
  id,
  onSession,
  children,
  below,
}: {
  kind: EntityKind;
  id: string;
  /** For records that sessions can be dropped on. */
  onSession?: (entry: DirectoryEntry, sessionId: string) => Promise<void>;
  /** Each a `part` of the ledger. */
  children?: (profile: Profile) => ReactNode;
  /** What needs the whole width of the page. */
  below?: (profile: Profile) => ReactNode;
}) {
  const { t } = useTranslation();
  const { open, replaceView } = useNavigate();
  const {
    value: profile,
    error,
    readAgain,
  } = useLoaded(`${kind} ${id}`, () => readProfile(kind, id), anySession);
  const { list, back, notFound } = TEXTS[kind];
  const [failure, setFailure] = useState<unknown>(null);
  const { isOver, target } = useDrop({
    onSession:
      onSession &&
      profile &&
      ((sessionId) => {
        setFailure(null);
        onSession(profile.entry, sessionId).catch(setFailure);
      }),
  });

  const showChange = async () => {
    if (await isGone(kind, id)) replaceView({ kind: list });
    else await readAgain();
  };

  if (!profile && !error) {
    return <p className="page field-help page-loading">{t('common.loading')}</p>;
  }
  return (
    <div className="page" {...target}>
      <button type="button" className={styles.back} onClick={() => open({ kind: list })}>
        {t(back)}
      </button>
      {error && <FailureLine of={error} otherwise={notFound} />}
      {Boolean(failure) && <FailureLine of={failure} />}
      {profile && !error && (
        <div className={cn('margin-line', styles.ledger)}>
          <RecordHead entry={profile.entry} isOver={isOver} onChanged={showChange} />
          <RelationsPanel
            // What was folded or being linked belongs to another record.
            key={`${kind} ${id}`}
            self={profile.entry}
            profile={profile}
            onChanged={readAgain}
          />
          {children?.(profile)}
        </div>
      )}
      {profile && !error && below?.(profile)}
    </div>
  );
}

/** It can be dragged onto whatever the record is to be linked with. */
function RecordHead({
  entry,
  isOver,
  onChanged,
}: {
  entry: DirectoryEntry;
  /** Something that the record takes is dragged over its page. */
  isOver: boolean;
  onChanged: () => Promise<void>;
}) {
  const { t } = useTranslation();
  const [isEditing, setIsEditing] = useState(false);
  const { kind, name, aliases = [], email, notes } = entry;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: "+ Link…" does the same by keyboard
    <header
      className={cn(styles.part, styles.head, isOver && styles.dropHere)}
      draggable
      onDragStart={(event) => setEntityDrag(event, entry)}
    >
      <Portrait {...entry} size={5} />
      <div className={styles.identity}>
        <div>
          <h1>{name}</h1>
          {aliases.length > 0 && (
            <p className={styles.also}>
              {t('people.alsoPrefix')} {aliases.join(', ')}
            </p>
          )}
          {email && <p className={styles.also}>{email}</p>}
          {notes && <p className={styles.notes}>{notes}</p>}
        </div>
        <Button variant="neutral" size="sm" onClick={() => setIsEditing(true)}>
          <Icon name="pen" />
          {t('common.edit')}
        </Button>
      </div>
      {isEditing && (
        <EntryEditor
          kind={kind}
          entry={entry}
          onClose={() => setIsEditing(false)}
          onSaved={async () => {
            setIsEditing(false);
            await onChanged();
          }}
        />
      )}
    </header>
  );
}
