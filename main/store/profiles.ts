import type {
  DirectoryAggregate,
  DirectoryMention,
  EntityProfile,
  MentioningSession as MentioningSessionWire,
} from '../../shared/contracts/directory';
import { organisationLogoUrl, personPhotoUrl, projectCoverUrl } from '../../shared/mediaUrl';
import type { EnrichedRelationWire } from '../../shared/records';
import type { EntityKind, Relation } from '../../shared/relations';
import { breathe, joinNext } from '../core/sharedWork';
import {
  type Organisation,
  type Person,
  type Project,
  readOrganisations,
  readPeople,
  readProjects,
} from './directory';
import { addTo } from './foundations';
import {
  indexMentions,
  keysOfRecord,
  type MentionIndex,
  type Occurrence,
  occurrencesOf,
  scanMentions,
} from './mentions';
import { readRelations } from './relations';

// What the meetings and the relations say about the records of the directory. Nothing here is stored.

export async function getPersonProfile(personId: string): Promise<{
  person: Person;
  mentions: DirectoryMention[];
  sessions: MentioningSessionWire[];
}> {
  const { people } = await readPeople();
  const person = people.find(({ id }) => id === personId);
  if (!person) throw new Error(`person ${personId} not found`);
  const occurrences = occurrencesOf(await indexMentions(), 'person', person);
  return { person, mentions: mentionsOf(occurrences), sessions: sessionsOf(occurrences) };
}

/** The relations of a record, each with what is at its other end and the meetings they share. */
export async function listEnrichedRelationsFor(
  kind: EntityKind,
  id: string,
): Promise<EnrichedRelationWire[]> {
  const [directory, index] = await Promise.all([readDirectory(), indexMentions()]);
  return enrichRelations(directory, index, kind, id);
}

/** The relations of every record of a kind, without the meetings: a list of the directory shows none. */
export async function listRelationsOfAll(kind: EntityKind): Promise<EnrichedRelationWire[]> {
  const directory = await readDirectory();
  const ids = [...directory.records[kind].keys()];
  return ids.flatMap((id) => enrichRelations(directory, null, kind, id));
}

export async function getEntityProfile(kind: EntityKind, id: string): Promise<EntityProfile> {
  const [directory, index] = await Promise.all([readDirectory(), indexMentions()]);
  const entity = directory.records[kind].get(id);
  if (!entity) throw new Error(`${kind} ${id} not found`);
  const occurrences = occurrencesOf(index, kind, entity.record);
  const coMeetingPeople = peopleMet(directory, index, occurrences, kind === 'person' ? id : null);
  return {
    entity: { kind, [kind]: entity.record } as EntityProfile['entity'],
    mentions: mentionsOf(occurrences),
    sessions: sessionsOf(occurrences),
    relations: enrichRelations(directory, index, kind, id),
    coMeetingPeople,
    secondDegreePeople: await peopleBeyond(directory, index, coMeetingPeople, kind, id),
  };
}

/** One entry for every record of the kind, by its id. */
export async function computeDirectoryAggregates(
  kind: Exclude<EntityKind, 'person'>,
): Promise<Record<string, DirectoryAggregate>> {
  const [directory, sessions] = await Promise.all([readDirectory(), scanMentions()]);
  const records = [...directory.records[kind].values()].map(({ record }) => record);
  const aggregates = new Map<string, DirectoryAggregate>();
  for (const { id } of records) {
    aggregates.set(id, { meetings: 0, relations: 0, people: 0, lastActivityAt: null });
  }

  // Two records can carry the same name; a mention counts for the first of them.
  const recordOfKey = new Map<string, string>();
  for (const record of records) {
    for (const key of keysOfRecord(kind, record)) {
      if (!recordOfKey.has(key)) recordOfKey.set(key, record.id);
    }
  }
  for (const { items, startedAt } of sessions) {
    await breathe();
    const mentioned = new Set<string>();
    for (const { keys } of items) {
      const key = keys.find((key) => recordOfKey.has(key));
      if (key) mentioned.add(recordOfKey.get(key)!);
    }
    for (const id of mentioned) {
      const aggregate = aggregates.get(id)!;
      aggregate.meetings++;
      aggregate.lastActivityAt ??= startedAt; // newest first
    }
  }

  for (const [id, aggregate] of aggregates) {
    await breathe();
    const relations = directory.relationsOf.get(`${kind}:${id}`) ?? [];
    const others = relations.map((relation) => otherEnd(relation, kind, id));
    aggregate.relations = relations.length;
    aggregate.people = new Set(
      others.filter((other) => other.kind === 'person').map((other) => other.id),
    ).size;
  }
  return Object.fromEntries(aggregates);
}

// ---- The directory as a whole

interface Entry {
  record: Person | Organisation | Project;
  /** The address of its picture. */
  image?: string;
}

interface Directory {
  records: Record<EntityKind, Map<string, Entry>>;
  /** By "<kind>:<id>", in the order of the file. */
  relationsOf: Map<string, Relation[]>;
}

/** Read together, and once for many requests: a page asks for the relations of all its records. */
function readDirectory(): Promise<Directory> {
  return joinNext('directory', async () => {
    const [{ people }, { organisations }, { projects }, { relations }] = await Promise.all([
      readPeople(),
      readOrganisations(),
      readProjects(),
      readRelations(),
    ]);
    const relationsOf = new Map<string, Relation[]>();
    for (const relation of relations) {
      const { aKind, aId, bKind, bId } = relation;
      for (const end of new Set([`${aKind}:${aId}`, `${bKind}:${bId}`])) {
        addTo(relationsOf, end, relation);
      }
    }
    return {
      records: {
        person: entries(people, ({ photoFile }) => photoFile && personPhotoUrl(photoFile)),
        organisation: entries(
          organisations,
          ({ logoFile }) => logoFile && organisationLogoUrl(logoFile),
        ),
        project: entries(projects, ({ coverFile }) => coverFile && projectCoverUrl(coverFile)),
      },
      relationsOf,
    };
  });
}

function entries<R extends Entry['record']>(
  records: R[],
  imageOf: (record: R) => string | undefined,
): Map<string, Entry> {
  return new Map(
    records.map((record) => [record.id, { record, image: imageOf(record) || undefined }]),
  );
}

function otherEnd({ aKind, aId, bKind, bId }: Relation, kind: EntityKind, id: string) {
  const reversed = !(aKind === kind && aId === id);
  return reversed ? { kind: aKind, id: aId, reversed } : { kind: bKind, id: bId, reversed };
}

/** Without an index, no shared meetings are named. */
function enrichRelations(
  directory: Directory,
  index: MentionIndex | null,
  kind: EntityKind,
  id: string,
): EnrichedRelationWire[] {
  const own = directory.records[kind].get(id);
  const sessionsOfEntry = (kind: EntityKind, { record }: Entry) =>
    index ? sessionsIn(occurrencesOf(index, kind, record)) : [];
  const ownSessions = new Set(own ? sessionsOfEntry(kind, own) : []);
  return (directory.relationsOf.get(`${kind}:${id}`) ?? []).flatMap((relation) => {
    const end = otherEnd(relation, kind, id);
    const other = directory.records[end.kind].get(end.id);
    if (!other) return []; // deleted since
    const shared = sessionsOfEntry(end.kind, other).filter((session) => ownSessions.has(session));
    return {
      relation,
      otherKind: end.kind,
      otherId: end.id,
      otherName: other.record.name,
      ...(other.image && { otherImage: other.image }),
      reversed: end.reversed,
      ...(shared.length > 0 && {
        sharedSessions: shared.length,
        firstSharedAt: shared.at(-1)!.startedAt,
        lastSharedAt: shared[0]!.startedAt,
      }),
    };
  });
}

// ---- Where a record came up

/** Each session once, in the order of the occurrences. */
function sessionsIn(occurrences: Occurrence[]): Occurrence['session'][] {
  return [...new Set(occurrences.map(({ session }) => session))];
}

function sessionsOf(occurrences: Occurrence[]): MentioningSessionWire[] {
  const counts = new Map<Occurrence['session'], number>();
  for (const { session } of occurrences) counts.set(session, (counts.get(session) ?? 0) + 1);
  return [...counts].map(([session, mentionCount]) => ({ ...sessionRef(session), mentionCount }));
}

function mentionsOf(occurrences: Occurrence[]): EntityProfile['mentions'] {
  return occurrences.map(({ session, mention }) => ({
    ...sessionRef(session),
    mentionId: mention.id,
    name: mention.name,
    ...(mention.aliases?.length && { aliases: mention.aliases }),
    sources: mention.sources,
    ...(mention.dismissed && { dismissed: true }),
    ...(mention.personId && { personId: mention.personId }),
  }));
}

function sessionRef({ sessionId, sessionTitle, startedAt, status }: Occurrence['session']) {
  return { sessionId, sessionTitle, startedAt, status };
}

// ---- People around a record

const byName = new Intl.Collator().compare;

/** Those linked in the same sessions, most shared sessions first. */
function peopleMet(
  directory: Directory,
  index: MentionIndex,
  occurrences: Occurrence[],
  except: string | null,
): EntityProfile['coMeetingPeople'] {
  const sharedSessions = new Map<string, number>();
  for (const session of sessionsIn(occurrences)) {
    for (const id of index.peopleIn.get(session) ?? []) {
      if (id !== except) sharedSessions.set(id, (sharedSessions.get(id) ?? 0) + 1);
    }
  }
  return [...sharedSessions]
    .flatMap(([id, count]) => {
      const person = personRef(directory, id);
      return person ? { ...person, sharedSessions: count } : [];
    })
    .sort((a, b) => b.sharedSessions - a.sharedSessions || byName(a.name, b.name));
}

/** People met only through one of those, and not related to the record. */
async function peopleBeyond(
  directory: Directory,
  index: MentionIndex,
  bridges: EntityProfile['coMeetingPeople'],
  kind: EntityKind,
  id: string,
): Promise<EntityProfile['secondDegreePeople']> {
  const related = (directory.relationsOf.get(`${kind}:${id}`) ?? [])
    .map((relation) => otherEnd(relation, kind, id))
    .filter((other) => other.kind === 'person');
  const known = new Set([
    ...bridges.map(({ personId }) => personId),
    ...related.map(({ id }) => id),
  ]);
  if (kind === 'person') known.add(id);

  const found: EntityProfile['secondDegreePeople'] = [];
  for (const bridge of bridges) {
    await breathe();
    const via = {
      bridgeKind: 'person' as const,
      bridgeId: bridge.personId,
      bridgeName: bridge.name,
    };
    const { record } = directory.records.person.get(bridge.personId)!;
    for (const session of sessionsIn(occurrencesOf(index, 'person', record))) {
      for (const personId of index.peopleIn.get(session) ?? []) {
        if (known.has(personId)) continue;
        known.add(personId);
        const person = personRef(directory, personId);
        if (person) found.push({ ...person, via });
      }
    }
  }
  return found.sort((a, b) => byName(a.name, b.name));
}

function personRef(directory: Directory, personId: string) {
  const entry = directory.records.person.get(personId);
  if (!entry) return null;
  return { personId, name: entry.record.name, ...(entry.image && { photo: entry.image }) };
}
