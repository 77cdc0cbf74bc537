import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { compareNames } from '../../data/i18n';
import { useKeptState } from '../../data/keptState';
import { nothing } from '../../data/sessionsBus';
import { useSettings } from '../../data/settings';
import { useLoaded } from '../../data/useLoaded';
import { canRelate, type EntityDragPayload } from '../entityDrag';
import { type DirectoryEntry, type EntityRef, matches, type People, readPeople } from '../entries';
import { typesForPair, useRelationTypes } from '../relations/relationTypes';
import { useLinking } from '../useLinking';
import { groupPeople, ownCompanyId } from './peopleGroups';

const NOBODY: People = { people: [], organisations: [], peopleByOrganisation: new Map() };

/** What the page of all people shows, and what a drop on it does. */
export function usePeopleDirectory() {
  const { t } = useTranslation();
  const { ownerPersonId } = useSettings();
  const { types } = useRelationTypes();
  const { value, error, readAgain } = useLoaded('people', readPeople, nothing);
  const [query, setQuery] = useKeptState('query', '');
  const [viewMode, setViewMode] = useKeptState<'companies' | 'people'>('view', 'companies');
  const [selectedId, select] = useKeptState<string | null>('organisation', null);
  const linking = useLinking();

  const all = value ?? NOBODY;
  const groups = useMemo(
    () => groupPeople(all, { ownerPersonId, query, byName: compareNames }),
    [all, ownerPersonId, query],
  );
  const selected = all.organisations.find(({ id }) => id === selectedId);
  const members = selected && (all.peopleByOrganisation.get(selected.id) ?? new Set());

  const confirmLink = async (target: EntityRef, dropped: EntityRef) => {
    const names = { source: dropped.name, target: target.name };
    const text = target.kind === 'person' ? 'people.flash.linkedTo' : 'people.flash.linked';
    linking.sayLinked({ target, text: t(text, names) });
    await readAgain();
  };

  return {
    ...all,
    isLoading: !value && !error,
    failure: linking.failure ?? error,
    ownerPersonId,
    query,
    setQuery,
    viewMode,
    setViewMode,
    selected,
    select,
    groups,
    /** As one list, in the order of the directory. */
    flat: all.people.filter(
      (person) => (!members || members.has(person.id)) && matches(person, query),
    ),
    ownCompanyId: ownCompanyId(all, ownerPersonId),
    readAgain,

    linkedTextOf: linking.linkedTextOf,
    pendingLink: linking.pendingLink,
    setPendingLink: linking.setPendingLink,
    confirmLink,

    /** Links the two by the first type that fits; with Alt, or when none does, somebody chooses. */
    async drop(target: DirectoryEntry, dropped: EntityDragPayload, altKey: boolean) {
      if (!canRelate(target, dropped)) return;
      const [type] = altKey ? [] : typesForPair(types, target.kind, dropped.kind);
      if (!type) return linking.setPendingLink({ target, dropped });
      await linking.attempt(async () => {
        await invoke('relations:create', {
          type: type.id,
          ...{ aKind: target.kind, aId: target.id, bKind: dropped.kind, bId: dropped.id },
        });
        await confirmLink(target, dropped);
      });
    },
  };
}

export type PeopleDirectory = ReturnType<typeof usePeopleDirectory>;
