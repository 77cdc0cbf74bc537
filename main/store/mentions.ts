import { join } from 'node:path';
import type { EntityKind } from '../../shared/relations';
import type { Session } from '../../shared/session';
import { type MentionItem, parseSessionFile } from '../../shared/sessionFiles';
import { breathe, joinNext, mapInParallel } from '../core/sharedWork';
import { addTo, isSameList } from './foundations';
import { readKept } from './keptFiles';
import { readSessions } from './sessions';

export interface ScannedMention extends MentionItem {
  /** Whom or what it may refer to; see `keysOfMention`. */
  keys: string[];
}

export interface MentioningSession {
  sessionId: string;
  sessionTitle: string;
  startedAt: string;
  status: Session['status'];
  items: ScannedMention[];
}

let last: { parts: unknown[]; scan: MentioningSession[] } = { parts: [], scan: [] };

/**
 * What every session mentions, newest session first; dismissed mentions too. Nobody changes the
 * answer, which is the same one as long as no session and no mention has changed.
 */
export function scanMentions(): Promise<MentioningSession[]> {
  return joinNext('mentions', async () => {
    const read = await mapInParallel(await readSessions(), 16, async ({ session, path }) => {
      const items = await mentionsIn(path);
      return items && { session, items };
    });
    const found = read.filter((one) => one !== null);
    const parts = found.flatMap(({ session, items }) => [session, items]);
    if (isSameList(last.parts, parts)) return last.scan;
    const scan = found.map(({ session, items }) => ({
      sessionId: session.id,
      sessionTitle: session.title,
      startedAt: session.startedAt,
      status: session.status,
      items,
    }));
    last = { parts, scan };
    return scan;
  });
}

/** Null when the session has no list of mentions that reads. */
export function mentionsIn(sessionPath: string): Promise<ScannedMention[] | null> {
  return readKept(join(sessionPath, 'mentions.json'), parseMentions).catch(() => null);
}

function parseMentions(text: string): ScannedMention[] {
  const { items } = parseSessionFile('mentions.json', text);
  return items.map((mention) => ({ ...mention, keys: keysOfMention(mention) }));
}

// ---- Which record a mention refers to

/**
 * A mention refers to a record when they have a key in common: the link to the record or, for an
 * organisation or project that isn't linked, one of its names. People are known by their link only,
 * since too many share a first name.
 */
export function keysOfMention(mention: MentionItem): string[] {
  const { kind, name, aliases = [], personId, organisationId, projectId } = mention;
  if (kind === 'person') return personId ? [`person:${personId}`] : [];
  const recordKind = kind === 'organization' ? 'organisation' : 'project';
  const link = kind === 'organization' ? organisationId : projectId;
  return link ? [`${recordKind}:${link}`] : nameKeys(recordKind, [name, ...aliases]);
}

export interface NamedRecord {
  id: string;
  name: string;
  aliases?: string[];
}

export function keysOfRecord(kind: EntityKind, { id, name, aliases = [] }: NamedRecord): string[] {
  return [`${kind}:${id}`, ...(kind === 'person' ? [] : nameKeys(kind, [name, ...aliases]))];
}

function nameKeys(kind: EntityKind, names: string[]): string[] {
  return names
    .map((name) => name.trim().toLowerCase())
    .filter(Boolean)
    .map((name) => `${kind}~${name}`);
}

// ---- Looking up who was mentioned where

export interface Occurrence {
  session: MentioningSession;
  mention: ScannedMention;
  /** Its place among all mentions, newest session first. */
  place: number;
}

export interface MentionIndex {
  sessions: MentioningSession[];
  byKey: Map<string, Occurrence[]>;
  /** The people that a session's mentions are linked to. */
  peopleIn: Map<MentioningSession, Set<string>>;
}

const indexes = new WeakMap<MentioningSession[], Promise<MentionIndex>>();

/** Made once for each scan: a page of the directory asks for all its records at the same time. */
export async function indexMentions(): Promise<MentionIndex> {
  const sessions = await scanMentions();
  const known = indexes.get(sessions) ?? buildIndex(sessions);
  indexes.set(sessions, known);
  return known;
}

/** Each mention of the record once, newest session first. */
export function occurrencesOf(
  { byKey }: MentionIndex,
  kind: EntityKind,
  record: NamedRecord,
): Occurrence[] {
  const found = keysOfRecord(kind, record).map((key) => byKey.get(key) ?? []);
  return [...new Set(found.flat())].sort((a, b) => a.place - b.place);
}

async function buildIndex(sessions: MentioningSession[]): Promise<MentionIndex> {
  const index: MentionIndex = { sessions, byKey: new Map(), peopleIn: new Map() };
  let place = 0;
  for (const session of sessions) {
    await breathe();
    const people = new Set<string>();
    for (const mention of session.items) {
      const occurrence = { session, mention, place: place++ };
      for (const key of mention.keys) addTo(index.byKey, key, occurrence);
      if (mention.kind === 'person' && mention.personId) people.add(mention.personId);
    }
    index.peopleIn.set(session, people);
  }
  return index;
}
