import type {
  EntityProfile,
  OrganisationWire,
  PersonWire,
  ProjectWire,
} from '../../shared/contracts/directory';
import { organisationLogoUrl, personPhotoUrl, projectCoverUrl } from '../../shared/mediaUrl';
import type { EntityKind } from '../../shared/relations';
import { invoke } from '../data/bridge';

/** A record of the directory, in the same shape whatever its kind. */
export interface DirectoryEntry {
  kind: EntityKind;
  id: string;
  name: string;
  aliases?: string[];
  notes?: string;
  email?: string;
  updatedAt?: string;
  /** The address of its photo, logo or cover. */
  picture?: string;
}

/** Names a record; enough to link it. */
export type EntityRef = Pick<DirectoryEntry, 'kind' | 'id' | 'name'>;

/** In the order of the directory. */
export async function listEntries(kind: EntityKind): Promise<DirectoryEntry[]> {
  if (kind === 'person') return (await invoke('people:list', {})).people.map(personEntry);
  if (kind === 'organisation') {
    return (await invoke('organisations:list', {})).organisations.map(organisationEntry);
  }
  return (await invoke('projects:list', {})).projects.map(projectEntry);
}

export interface People {
  people: DirectoryEntry[];
  organisations: DirectoryEntry[];
  /** The ids of those linked to an organisation in any way, by its id. */
  peopleByOrganisation: ReadonlyMap<string, ReadonlySet<string>>;
}

export async function readPeople(): Promise<People> {
  const [people, organisations, { relations }] = await Promise.all([
    listEntries('person'),
    listEntries('organisation'),
    invoke('relations:list', { entityKind: 'organisation' }),
  ]);
  const peopleByOrganisation = new Map(organisations.map(({ id }) => [id, new Set<string>()]));
  for (const { relation, reversed, otherKind, otherId } of relations) {
    const organisationId = reversed ? relation.bId : relation.aId;
    if (otherKind === 'person') peopleByOrganisation.get(organisationId)?.add(otherId);
  }
  return { people, organisations, peopleByOrganisation };
}

/** All that is known of one record. */
export type Profile = EntityProfile & { entry: DirectoryEntry };

export async function readProfile(kind: EntityKind, id: string): Promise<Profile> {
  const profile = await invoke('entity:profile', { kind, id });
  return { ...profile, entry: entryOf(profile.entity) };
}

/** After an edit, which may have been its deletion. */
export async function isGone(kind: EntityKind, id: string): Promise<boolean> {
  const entries = await listEntries(kind).catch(() => null);
  return entries !== null && !entries.some((entry) => entry.id === id);
}

function entryOf(entity: EntityProfile['entity']): DirectoryEntry {
  if (entity.kind === 'person') return personEntry(entity.person);
  if (entity.kind === 'organisation') return organisationEntry(entity.organisation);
  return projectEntry(entity.project);
}

function personEntry(person: PersonWire): DirectoryEntry {
  const { photoFile } = person;
  return { kind: 'person', ...person, picture: photoFile && personPhotoUrl(photoFile) };
}

function organisationEntry(organisation: OrganisationWire): DirectoryEntry {
  const { logoFile } = organisation;
  const picture = logoFile && organisationLogoUrl(logoFile);
  return { kind: 'organisation', ...organisation, picture };
}

function projectEntry(project: ProjectWire): DirectoryEntry {
  const { coverFile } = project;
  return { kind: 'project', ...project, picture: coverFile && projectCoverUrl(coverFile) };
}

/** Whether a search field's text is part of the name or of an alias. An empty one fits everybody. */
export function matches(
  { name, aliases = [] }: Omit<EntityRef, 'kind'> & { aliases?: string[] },
  query: string,
): boolean {
  const wanted = query.trim().toLowerCase();
  return [name, ...aliases].some((one) => one.toLowerCase().includes(wanted));
}
