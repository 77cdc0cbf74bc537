import { type DirectoryEntry, matches, type People } from '../entries';

/** People under an organisation that they are linked to. */
export interface PeopleGroup {
  /** Null for those who are linked to none. */
  organisation: DirectoryEntry | null;
  people: DirectoryEntry[];
}

/** The user's own: the first that they are linked to. */
export function ownCompanyId(
  { organisations, peopleByOrganisation }: People,
  ownerPersonId: string | undefined,
): string | undefined {
  if (!ownerPersonId) return undefined;
  return organisations.find(({ id }) => peopleByOrganisation.get(id)?.has(ownerPersonId))?.id;
}

/**
 * The user's organisation stands first, and the user first in each; the rest by name. Those without an
 * organisation come last. A query narrows the people, and leaves out organisations without any.
 */
export function groupPeople(
  all: People,
  {
    ownerPersonId,
    query,
    byName,
  }: {
    ownerPersonId?: string;
    query: string;
    byName: (a: { name: string }, b: { name: string }) => number;
  },
): PeopleGroup[] {
  const { people, organisations, peopleByOrganisation } = all;
  const byId = new Map(people.map((person) => [person.id, person]));
  const wanted = new Set(people.filter((person) => matches(person, query)));
  const linked = new Set<DirectoryEntry>();
  const ownCompany = ownCompanyId(all, ownerPersonId);

  const groups = organisations.flatMap((organisation) => {
    const ids = [...(peopleByOrganisation.get(organisation.id) ?? [])];
    const members = ids.flatMap((id) => byId.get(id) ?? []);
    for (const member of members) linked.add(member);
    const shown = members.filter((member) => wanted.has(member));
    if (shown.length === 0) return [];
    return { organisation, people: shown.sort(firstThen(ownerPersonId, byName)) };
  });
  const firstCompany = firstThen(ownCompany, byName);
  groups.sort((a, b) => firstCompany(a.organisation, b.organisation));

  const others = [...wanted].filter((person) => !linked.has(person)).sort(byName);
  return others.length > 0 ? [...groups, { organisation: null, people: others }] : groups;
}

function firstThen(
  firstId: string | undefined,
  order: (a: DirectoryEntry, b: DirectoryEntry) => number,
) {
  return (a: DirectoryEntry, b: DirectoryEntry) =>
    Number(b.id === firstId) - Number(a.id === firstId) || order(a, b);
}
