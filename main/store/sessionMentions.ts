import { join } from 'node:path';
import { type MentionItem, type MentionKind, Mentions } from '../../shared/sessionFiles';
import {
  changeJson,
  cut,
  emptyWhenMissing,
  mustExist,
  nextId,
  readJson,
  sessionDir,
  uniqStrings,
} from './foundations';

// The people, projects and organizations that one session talks about, as the model found them and the
// user left them.

/** Null when there is no list yet. */
export async function readMentions(sessionId: string): Promise<Mentions | null> {
  const read = await readJson(mentionsPath(sessionId), Mentions);
  if (read.state === 'invalid') return mustExist(read.state, read.reason);
  return read.state === 'ok' ? read.value : null;
}

type Links = Pick<MentionItem, 'personId' | 'organisationId' | 'projectId'>;
const LINKS = ['personId', 'organisationId', 'projectId'] as const;

/** A link that is null is removed. */
export async function updateMention(
  sessionId: string,
  mentionId: string,
  patch: { [L in keyof Links]?: string | null } & {
    reviewed?: boolean;
    dismissed?: boolean;
    name?: string;
    aliases?: string[];
  },
): Promise<MentionItem> {
  const { items } = await changeJson(
    mentionsPath(sessionId),
    Mentions,
    (state, reason) => {
      if (state === 'missing') throw new Error('no mentions for this session yet');
      return mustExist(state, reason);
    },
    (mentions) => {
      const stored = mentions.items.find(({ id }) => id === mentionId);
      if (!stored) throw new Error(`mention ${mentionId} not found`);
      const { aliases, name, dismissed, reviewed = stored.reviewed } = patch;
      const changed: MentionItem = { ...stored, reviewed };
      for (const link of LINKS) {
        if (patch[link] !== undefined) changed[link] = patch[link] ?? undefined;
      }
      if (name !== undefined) changed.name = cut(name.trim(), 256);
      if (dismissed !== undefined) changed.dismissed = dismissed || undefined;
      return {
        ...mentions,
        items: mentions.items.map((one) =>
          one === stored
            ? withAliases(changed, aliases ? cleanAliases(aliases) : (stored.aliases ?? []))
            : one,
        ),
      };
    },
  );
  return items.find(({ id }) => id === mentionId)!;
}

/** A mention that is there already is confirmed, and keeps the links it has. */
export async function createMention(
  sessionId: string,
  input: Links & { kind: MentionKind; name: string; aliases?: string[] },
): Promise<MentionItem> {
  const { kind, aliases = [], personId, organisationId, projectId } = input;
  const name = cut(input.name.trim(), 256);
  if (!name) throw new Error('name required');
  const identity = identityOf({ kind, name });
  const { items } = await changeMentions(sessionId, (current) => {
    const known = current.find((item) => identityOf(item) === identity);
    const links = { personId, organisationId, projectId };
    const id =
      known?.id ??
      nextId(
        'm',
        current.map((item) => item.id),
      );
    const mention = withAliases(
      { ...links, kind, name, sources: [], ...known, id, reviewed: true, dismissed: undefined },
      [...(known?.aliases ?? []), ...cleanAliases(aliases)],
    );
    return known
      ? current.map((one) => (one === known ? mention : one))
      : sortByKind([...current, mention]);
  });
  return items.find((item) => identityOf(item) === identity)!;
}

// ---- The list

export function changeMentions(
  sessionId: string,
  change: (items: MentionItem[]) => MentionItem[] | Promise<MentionItem[]>,
): Promise<Mentions> {
  const empty = emptyWhenMissing((): Mentions => ({ schemaVersion: 1, sessionId, items: [] }));
  return changeJson(mentionsPath(sessionId), Mentions, empty, async (mentions) => ({
    ...mentions,
    items: await change(mentions.items),
  }));
}

/** Two mentions of one kind and name are the same entity. */
export function identityOf({ kind, name }: Pick<MentionItem, 'kind' | 'name'>): string {
  return `${kind}:${name.toLowerCase()}`;
}

const KIND_ORDER: MentionKind[] = ['person', 'project', 'organization'];

export function sortByKind(items: MentionItem[]): MentionItem[] {
  return items.toSorted((a, b) => KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind));
}

export function withAliases(mention: MentionItem, aliases: string[]): MentionItem {
  const unique = uniqStrings(aliases);
  return { ...mention, aliases: unique.length > 0 ? unique : undefined };
}

function cleanAliases(aliases: string[]): string[] {
  return aliases.map((alias) => cut(alias.trim(), 256)).filter(Boolean);
}

function mentionsPath(sessionId: string): string {
  return join(sessionDir(sessionId), 'mentions.json');
}
