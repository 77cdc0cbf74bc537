import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { PersonWire } from '../../shared/contracts/directory';
import type { MentionItemWire } from '../../shared/contracts/sessionItems';
import type { MentionKind } from '../../shared/sessionFiles';
import { invoke } from '../data/bridge';
import { anySession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { PersonChip } from '../parts/PersonChip';
import { Button } from '../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../ui/Dialog';
import { SearchInput } from '../ui/fields';
import { Icon } from '../ui/Icon';
import styles from './AddEntityDialog.module.css';
import {
  type EntityRow,
  linkedId,
  MENTION_KINDS,
  searchEntities,
  type Tab,
} from './addEntitySearch';
import { createMentionForName } from './createMentionForName';

const ICONS = { person: 'user', organization: 'building', project: 'briefcase' } as const;

type Action = { row: EntityRow } | { create: MentionKind };

/** Adds people, organisations and projects to a meeting, new ones too; it stays open for the next. */
export function AddEntityDialog({
  sessionId,
  people,
  mentions,
  onAdded,
  onClose,
}: {
  sessionId: string;
  people: PersonWire[];
  mentions: MentionItemWire[];
  onAdded: () => Promise<void>;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const [tab, setTab] = useState<Tab>('all');
  const [query, setQuery] = useState('');
  const [at, setAt] = useState(0);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);

  const { results, createKinds } = searchEntities(useRows(people, mentions), query, tab);
  const actions: Action[] = [
    ...results.map((row) => ({ row })),
    ...createKinds.map((create) => ({ create })),
  ];
  useEffect(() => {
    list.current?.querySelector(`[data-at="${at}"]`)?.scrollIntoView({ block: 'nearest' });
  }, [at]);

  const narrow = (next: { query?: string; tab?: Tab }) => {
    setQuery(next.query ?? query);
    setTab(next.tab ?? tab);
    setAt(0);
  };
  const run = async (action: Action | undefined) => {
    if (!action || isBusy) return;
    setIsBusy(true);
    setFailure(null);
    try {
      if ('create' in action) {
        await createMentionForName({ sessionId, kind: action.create, name: query.trim() });
        await onAdded();
      } else if (!action.row.isAttached) {
        await attach(sessionId, action.row);
        await onAdded();
      }
      narrow({ query: '' });
    } catch (error) {
      setFailure(error);
    }
    setIsBusy(false);
    field.current?.focus();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const { length } = actions;
    if (event.key === 'Enter') void run(actions[at] ?? actions[0]);
    else if (event.key === 'Escape' && query) narrow({ query: '' });
    else if (event.key === 'ArrowDown' && length > 0) setAt((at + 1) % length);
    else if (event.key === 'ArrowUp' && length > 0) setAt((at - 1 + length) % length);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  const kindName = (kind: MentionKind) => t(`session.mentions.singular.${kind}`);
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent
        aria-describedby={undefined}
        // Not by the field itself, or the dialog would take it for the place to go back to.
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          field.current?.focus();
        }}
        // Escape empties the field first.
        onEscapeKeyDown={(event) => query && event.preventDefault()}
      >
        <DialogHeader>
          <DialogTitle>{t('session.mentions.dialog.title')}</DialogTitle>
        </DialogHeader>
        <div className={styles.tabs}>
          <span className="wordswitch">
            {(['all', ...MENTION_KINDS] as const).map((choice) => (
              <button
                type="button"
                key={choice}
                aria-pressed={choice === tab}
                onClick={() => narrow({ tab: choice })}
              >
                <span className="sentence">
                  {choice === 'all' ? t('session.mentions.dialog.tabAll') : kindName(choice)}
                </span>
              </button>
            ))}
          </span>
        </div>
        <SearchInput
          ref={field}
          label={t('session.mentions.dialog.searchPlaceholder')}
          value={query}
          maxLength={256}
          onChange={({ target }) => narrow({ query: target.value })}
          onKeyDown={onKeyDown}
        />
        <div ref={list} className={styles.rows}>
          {actions.map((action, index) => (
            <button
              type="button"
              key={'row' in action ? `${action.row.kind} ${action.row.id}` : action.create}
              data-at={index}
              data-chosen={index === at || undefined}
              disabled={isBusy || ('row' in action && action.row.isAttached)}
              onPointerMove={() => setAt(index)}
              onClick={() => void run(action)}
            >
              {'row' in action ? (
                <>
                  {action.row.kind === 'person' ? (
                    <PersonChip name={action.row.name} photoFile={action.row.photoFile} />
                  ) : (
                    <span className={styles.name}>
                      <Icon name={ICONS[action.row.kind]} />
                      {action.row.name}
                    </span>
                  )}
                  <small>{kindName(action.row.kind)}</small>
                  {action.row.isAttached && <Icon name="check" />}
                </>
              ) : (
                <span className={styles.name}>
                  <Icon name="plus" />
                  {t('session.mentions.dialog.createAs', {
                    name: query.trim(),
                    label: kindName(action.create),
                  })}
                </span>
              )}
            </button>
          ))}
          {actions.length === 0 && (
            <p>
              {t(
                query.trim()
                  ? 'session.mentions.dialog.noResults'
                  : 'session.mentions.dialog.startTyping',
              )}
            </p>
          )}
        </div>
        {Boolean(failure) && <FailureLine of={failure} />}
        <DialogFooter>
          <Button onClick={onClose}>{t('common.done')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** The whole directory, with a mark on what the meeting has already. */
function useRows(people: PersonWire[], mentions: MentionItemWire[]): EntityRow[] {
  const { value } = useLoaded(
    'organisations and projects',
    async () => {
      const [organisations, projects] = await Promise.all([
        invoke('organisations:list', {}).then(
          (reply) => reply.organisations,
          () => [],
        ),
        invoke('projects:list', {}).then(
          (reply) => reply.projects,
          () => [],
        ),
      ]);
      return { organisations, projects };
    },
    anySession,
  );
  const attached = new Set(
    mentions.filter(({ dismissed }) => !dismissed).map((one) => `${one.kind} ${linkedId(one)}`),
  );
  const rowOf =
    (kind: MentionKind) =>
    (record: { id: string; name: string; aliases?: string[]; photoFile?: string }): EntityRow => ({
      kind,
      id: record.id,
      name: record.name,
      aliases: record.aliases ?? [],
      photoFile: record.photoFile,
      isAttached: attached.has(`${kind} ${record.id}`),
    });
  return [
    ...people.map(rowOf('person')),
    ...(value?.organisations ?? []).map(rowOf('organization')),
    ...(value?.projects ?? []).map(rowOf('project')),
  ];
}

const LINK_KEY = {
  person: 'personId',
  organization: 'organisationId',
  project: 'projectId',
} as const;

function attach(sessionId: string, { kind, id, name }: EntityRow): Promise<unknown> {
  return invoke('mentions:create', { sessionId, kind, name, [LINK_KEY[kind]]: id });
}
