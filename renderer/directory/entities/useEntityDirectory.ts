import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { createStore } from '../../data/createStore';
import { compareNames } from '../../data/i18n';
import { useKeptState } from '../../data/keptState';
import { anyOf, anySession } from '../../data/sessionsBus';
import { readStored, writeStored } from '../../data/storage';
import { useLoaded } from '../../data/useLoaded';
import { canRelate } from '../entityDrag';
import { type DirectoryEntry, type EntityRef, listEntries, matches, readPeople } from '../entries';
import { useLinking } from '../useLinking';
import { type EntityOrder, inOrder } from './entityOrder';
import { addToProject } from './projectSessions';

export type ListedKind = 'organisation' | 'project';

/** How an organisation's card shows the people linked to it. */
export const CARD_MODES = ['name', 'avatars', 'people'] as const;
export type CardMode = (typeof CARD_MODES)[number];

const CARD_MODE_KEY = 'orbelo.companyCardMode';

const directoryChanged = createStore({});

/** For what shows records, their relations or their meetings. */
export const changesOfDirectory = anyOf(anySession, directoryChanged.subscribe);

const NONE: DirectoryEntry[] = [];

/** What the page of all organisations or all projects shows, and what a drop on one of them does. */
export function useEntityDirectory(kind: ListedKind) {
  const { t } = useTranslation();
  const { value, error } = useLoaded(kind, () => readEntries(kind), directoryChanged.subscribe);
  const [query, setQuery] = useKeptState('query', '');
  const [order, setOrder] = useKeptState<EntityOrder>('order', 'name');
  // Cards of organisations show none.
  const needsFigures = kind === 'project' || order !== 'name';
  const { value: figures, error: noFigures } = useLoaded(
    `figures ${needsFigures}`,
    async () => (needsFigures ? (await invoke('entities:aggregates', { kind })).aggregates : {}),
    changesOfDirectory,
  );
  const [openIds, setOpenIds] = useKeptState<readonly string[]>('open', []);
  const [cardMode, setCardMode] = useState(readCardMode);
  const linking = useLinking();

  const entries = value?.entries ?? NONE;
  const shown = useMemo(() => {
    const found = entries.filter((entry) => matches(entry, query));
    return inOrder(found, order, figures ?? {}, compareNames);
  }, [entries, query, order, figures]);

  return {
    isLoading: !value && !error,
    failure: linking.failure ?? error,
    count: entries.length,
    shown,
    peopleOf: (organisation: EntityRef) => value?.peopleOf.get(organisation.id) ?? NONE,
    /** Undefined until they are there. */
    figuresOf: ({ id }: EntityRef) =>
      figures || noFigures ? (figures?.[id] ?? NO_FIGURES) : undefined,
    query,
    setQuery,
    order,
    setOrder,
    cardMode,
    setCardMode: (mode: CardMode) => {
      setCardMode(mode);
      writeStored(CARD_MODE_KEY, mode);
    },
    isOpen: ({ id }: EntityRef) => openIds.includes(id),
    toggle: ({ id }: EntityRef) =>
      setOpenIds(openIds.includes(id) ? openIds.filter((one) => one !== id) : [...openIds, id]),
    readAgain: () => directoryChanged.set({}),

    linkedTextOf: linking.linkedTextOf,
    pendingLink: linking.pendingLink,
    link: (target: EntityRef, dropped: EntityRef) => {
      if (canRelate(target, dropped)) linking.setPendingLink({ target, dropped });
    },
    stopLinking: () => linking.setPendingLink(null),
    confirmLink: (target: EntityRef, dropped: EntityRef) => {
      const names = { source: dropped.name, target: target.name };
      linking.sayLinked({ target, text: t('entity.flash.linkedTo', names) });
      directoryChanged.set({});
    },
    addSession: (project: EntityRef, sessionId: string) =>
      linking.attempt(async () => {
        await addToProject(project, sessionId);
        linking.sayLinked({ target: project, text: t('entity.flash.linkedMeeting', project) });
      }),
  };
}

export type EntityDirectory = ReturnType<typeof useEntityDirectory>;

const NO_FIGURES = { meetings: 0, relations: 0, people: 0, lastActivityAt: null };

/** The people are those linked to an organisation, in the order of their names. */
async function readEntries(
  kind: ListedKind,
): Promise<{ entries: DirectoryEntry[]; peopleOf: ReadonlyMap<string, DirectoryEntry[]> }> {
  if (kind === 'project') return { entries: await listEntries(kind), peopleOf: new Map() };
  const { people, organisations, peopleByOrganisation } = await readPeople();
  const byName = people.toSorted(compareNames);
  const peopleOf = new Map(
    [...peopleByOrganisation].map(([id, linked]) => [
      id,
      byName.filter(({ id }) => linked.has(id)),
    ]),
  );
  return { entries: organisations, peopleOf };
}

function readCardMode(): CardMode {
  const stored = readStored(CARD_MODE_KEY);
  return CARD_MODES.find((mode) => mode === stored) ?? 'people';
}
