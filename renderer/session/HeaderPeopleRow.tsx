import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MentionItemWire } from '../../shared/contracts/sessionItems';
import type { Session } from '../../shared/session';
import { invoke } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { sessionsBus } from '../data/sessionsBus';
import { useSettings } from '../data/settings';
import { readStored, writeStored } from '../data/storage';
import { FailureSentence } from '../parts/FailureSentence';
import { PersonChip } from '../parts/PersonChip';
import { ToolButton } from '../parts/ToolButton';
import { keepFocusIn } from '../ui/focus';
import { Icon } from '../ui/Icon';
import { AddEntityDialog } from './AddEntityDialog';
import styles from './HeaderPeopleRow.module.css';
import type { DerivedSessionView, SessionActions, SessionPageState } from './page';

/** Who and what a meeting was about, the user first. */
export function HeaderPeopleRow({
  session: { id: sessionId, ownerExcluded = false },
  art,
  actions,
  derived: { uniqHeaderPeople, ownerPerson, headerOrgProjects },
}: {
  session: Session;
  art: SessionPageState;
  actions: SessionActions;
  derived: DerivedSessionView;
}) {
  const { t } = useTranslation();
  const { openEntity } = useNavigate();
  const { ownerPersonId } = useSettings();
  const row = useRef<HTMLDivElement>(null);
  const add = useRef<HTMLButtonElement>(null);
  // Who is taken off leaves the focus to what is always there.
  useEffect(() => (row.current ? keepFocusIn(row.current, add.current) : undefined), []);
  const [failure, setFailure] = useState<unknown>(null);
  const attempt = (change: Promise<unknown>) => {
    setFailure(null);
    change.catch(setFailure);
  };
  const setExcluded = (excluded: boolean) =>
    invoke('sessions:setOwnerExcluded', { sessionId, excluded });

  const removeOwner = async (personId: string) => {
    await setExcluded(true);
    // Or they would stay as one of the others, and get the summary.
    await actions.dismissPersonMentions(personId);
    sessionsBus.emit(sessionId);
  };
  const dismiss = async ({ id: mentionId }: MentionItemWire) => {
    await invoke('mentions:update', { sessionId, mentionId, patch: { dismissed: true } });
    await actions.refreshMentions();
  };
  return (
    <div ref={row} className={styles.row}>
      {uniqHeaderPeople.map(({ id, name, photoFile, aliases = [] }) => {
        const isOwner = id === ownerPerson?.id;
        const also =
          aliases.length > 0
            ? `\n${t('session.owner.alsoPrefix', { aliases: aliases.join(', ') })}`
            : '';
        return (
          <PersonChip
            key={id}
            name={name}
            photoFile={photoFile}
            tone={isOwner ? 'owner' : 'attendee'}
            title={
              (isOwner ? t('session.owner.tooltipYou') : '') +
              t('session.owner.tooltipOpenPerson') +
              name +
              also
            }
            onOpen={() => openEntity('person', id)}
            removeTitle={isOwner ? t('session.owner.removeYourself') : undefined}
            onRemove={() => attempt(isOwner ? removeOwner(id) : actions.dismissPersonMentions(id))}
          />
        );
      })}
      {!ownerPerson && ownerExcluded && ownerPersonId && (
        <button
          type="button"
          className={styles.add}
          title={t('session.owner.addYourselfBack')}
          onClick={() => attempt(setExcluded(false).then(() => sessionsBus.emit(sessionId)))}
        >
          {t('session.owner.addMe')}
        </button>
      )}
      {!ownerPersonId && <OwnerNotConfiguredHint />}
      {headerOrgProjects.map((mention) => (
        <HeaderEntityChip
          key={mention.id}
          mention={mention}
          onDismiss={() => attempt(dismiss(mention))}
        />
      ))}
      <button ref={add} type="button" className={styles.add} onClick={() => art.setAddOpen(true)}>
        {t('session.mentions.add')}
      </button>
      {failure !== null && <FailureSentence of={failure} />}
      {art.addOpen && (
        <AddEntityDialog
          sessionId={sessionId}
          people={art.people}
          mentions={art.mentions?.items ?? []}
          onAdded={actions.refreshAttach}
          onClose={() => art.setAddOpen(false)}
        />
      )}
    </div>
  );
}

function HeaderEntityChip({
  mention: { kind, name, organisationId, projectId },
  onDismiss,
}: {
  mention: MentionItemWire;
  onDismiss: () => void;
}) {
  const { t } = useTranslation();
  const { openEntity } = useNavigate();
  const isOrganisation = kind === 'organization';
  const id = isOrganisation ? organisationId : projectId;
  return (
    <span className={styles.entity}>
      <button
        type="button"
        title={name}
        disabled={!id}
        onClick={() => id && openEntity(isOrganisation ? 'organisation' : 'project', id)}
      >
        <Icon name={isOrganisation ? 'building' : 'briefcase'} />
        {name}
      </button>
      <ToolButton icon="x" title={`${t('common.remove')}: ${name}`} onClick={onDismiss} />
    </span>
  );
}

const HINT_KEY = 'orbelo.owner.hint.dismissed';

/** Until the user says which person of the directory they are. */
function OwnerNotConfiguredHint() {
  const { t } = useTranslation();
  const { openSettings } = useNavigate();
  const [isDismissed, setIsDismissed] = useState(() => readStored(HINT_KEY) === '1');
  if (isDismissed) return null;
  return (
    <span className={styles.hint}>
      <button type="button" title={t('session.owner.hintTooltip')} onClick={openSettings}>
        {t('session.owner.hintTell')}
      </button>
      <ToolButton
        icon="x"
        title={t('session.owner.hintDismiss')}
        onClick={() => {
          writeStored(HINT_KEY, '1');
          setIsDismissed(true);
        }}
      />
    </span>
  );
}
