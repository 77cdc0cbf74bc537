import type { MentionItem } from '../../shared/sessionFiles';
import { getSettings } from '../core/settings';
import { type Person, readPeople } from '../store/directory';
import { cut, nextId, uniqStrings } from '../store/foundations';
import { readSession } from '../store/sessions';

// The directory's person who is the user, and what a session says about them.

/** Null when the user has named nobody, or keeps themselves out of this session. */
export async function ownerPersonForSession(sessionId: string): Promise<Person | null> {
  const { ownerPersonId } = await getSettings();
  if (!ownerPersonId) return null;
  const session = await readSession(sessionId).catch(() => null);
  if (session?.ownerExcluded) return null;
  const { people } = await readPeople();
  return people.find(({ id }) => id === ownerPersonId) ?? null;
}

/** Tells a model who "I" is; empty when there is nobody to name. */
export async function ownerPromptHint(sessionId: string): Promise<string> {
  const owner = await ownerPersonForSession(sessionId).catch(() => null);
  if (!owner) return '';
  const { name, aliases = [] } = owner;
  const known = aliases.length > 0 ? ` (also known as: ${aliases.join(', ')})` : '';
  return `The meeting host is ${name}${known}. When the transcript uses first-person language ("I", "me", "my", "we") attribute it to ${name} unless another speaker is explicitly named.`;
}

/** Answers the same list when the owner is in it as they should be. */
export async function withOwnerMention(
  sessionId: string,
  items: MentionItem[],
): Promise<MentionItem[]> {
  const owner = await ownerPersonForSession(sessionId);
  if (!owner) return items;
  const people = items.filter(({ kind }) => kind === 'person');
  const linked = people.find(({ personId }) => personId === owner.id);
  const known = linked ?? people.find((mention) => namesMatchPerson(mention, owner));
  if (!known) return [ownerMention(owner, items), ...items];

  const aliases = uniqStrings([...(known.aliases ?? []), ...(owner.aliases ?? [])]);
  const mention: MentionItem = {
    ...known,
    name: cut(owner.name, 256),
    aliases: aliases.length > 0 ? aliases : undefined,
    reviewed: true,
    personId: owner.id,
    // One that only bears the owner's name may have been hidden because it is somebody else.
    dismissed: linked ? undefined : known.dismissed,
  };
  const isSame = JSON.stringify(mention) === JSON.stringify(known);
  return isSame ? items : items.map((one) => (one === known ? mention : one));
}

function ownerMention(owner: Person, items: MentionItem[]): MentionItem {
  const id = nextId(
    'm',
    items.map((item) => item.id),
  );
  const aliases = uniqStrings(owner.aliases ?? []);
  return {
    id,
    kind: 'person',
    name: cut(owner.name, 256),
    ...(aliases.length > 0 && { aliases }),
    sources: [],
    reviewed: true,
    personId: owner.id,
  };
}

function namesMatchPerson(mention: MentionItem, person: Person): boolean {
  const keys = ({ name, aliases = [] }: { name: string; aliases?: string[] }) =>
    [name, ...aliases].map((one) => one.trim().toLowerCase());
  const names = new Set(keys(person));
  return keys(mention).some((key) => names.has(key));
}
