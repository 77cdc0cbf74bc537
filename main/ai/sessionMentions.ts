import { join } from 'node:path';
import { z } from 'zod';
import {
  type MentionItem,
  MentionKind,
  Mentions,
  type Transcript,
} from '../../shared/sessionFiles';
import { wordRegex } from '../../shared/words';
import {
  changeJson,
  cut,
  emptyWhenMissing,
  mustExist,
  nextId,
  readJson,
  sessionDir,
} from '../store/foundations';
import { getActiveLensById } from '../store/lenses';
import { ownerPromptHint, uniqStrings, withOwnerMention } from './owner';
import { renderExtractPrompts } from './readingContext';
import { type LlmCallMeta, llmExtractArray, normaliseSourceIds } from './structuredOutput';
import { readSummary } from './summary';
import { readTasks } from './tasksAndDecisions';
import { formatTranscriptWithIds, readSessionTranscript } from './transcriptText';

// The people, projects and organizations that a session talks about, as the model found them and the
// user left them.

/** Null when there is no list yet. */
export async function readMentions(sessionId: string): Promise<Mentions | null> {
  const read = await readJson(mentionsPath(sessionId), Mentions);
  if (read.state === 'invalid') return mustExist(read.state, read.reason);
  return read.state === 'ok' ? read.value : null;
}

/** The list, with the user themselves in it. Null when there is none and nobody to put into it. */
export async function ensureOwnerMention(sessionId: string): Promise<Mentions | null> {
  const mentions = await readMentions(sessionId);
  const items = mentions?.items ?? [];
  if ((await withOwnerMention(sessionId, items)) === items) return mentions;
  return changeMentions(sessionId, (current) => withOwnerMention(sessionId, current));
}

// ---- Asking the model

const SUMMARY_WORTH_READING_CHARS = 50;

const NamedEntity = z.object({
  kind: MentionKind,
  name: z.string().min(1).max(256),
  aliases: z.array(z.string().min(1).max(256)).optional(),
});
const CitedEntity = NamedEntity.extend({ sources: z.array(z.string()) });
type FoundEntity = z.infer<typeof NamedEntity> & { sources?: string[] };

/**
 * Finds the mentions anew. What the user has confirmed, linked or hidden stays so when the model
 * names it again; what they added or hid stays in any case.
 */
export async function generateMentions(
  sessionId: string,
): Promise<{ mentions: Mentions; meta: LlmCallMeta }> {
  const transcript = await readSessionTranscript(sessionId);
  const summary = (await readSummary(sessionId).catch(() => null)) ?? '';
  const isFromSummary = summary.trim().length > SUMMARY_WORTH_READING_CHARS;
  const vars = {
    language: transcript.language ?? 'unknown',
    ownerHint: await ownerPromptHint(sessionId),
    ...(isFromSummary ? { source: summary } : { transcript: formatTranscriptWithIds(transcript) }),
  };
  const key = isFromSummary ? 'mentions/summary' : 'mentions';
  const lens = await getActiveLensById('meetings');
  const { items: answers, meta } = await llmExtractArray<FoundEntity>({
    ...renderExtractPrompts(lens, key, vars),
    record: isFromSummary ? NamedEntity : CitedEntity,
    about: { sessionId },
  });

  const found = readFound(answers, transcript, isFromSummary);
  const mentions = await changeMentions(sessionId, async (previous) =>
    sortByKind(await withOwnerMention(sessionId, mergeFound(found, previous))),
  );
  return { mentions, meta };
}

type FoundMention = Pick<MentionItem, 'kind' | 'name' | 'sources'> & { aliases: string[] };

/** Each entity once, with everything that the model says of it. */
function readFound(
  answers: FoundEntity[],
  transcript: Transcript,
  isFromSummary: boolean,
): FoundMention[] {
  const validIds = new Set(transcript.utterances.map(({ id }) => id));
  const found = new Map<string, FoundMention>();
  for (const { kind, name, aliases = [], sources: cited = [] } of answers) {
    // The summary names nobody's utterances, so they are looked up.
    const sources = isFromSummary
      ? findMentionUtterances(transcript, name, aliases)
      : normaliseSourceIds(cited, validIds);
    if (!isFromSummary && sources.length === 0) continue;
    const mention = { kind, name, aliases, sources };
    const known = found.get(identityOf(mention));
    found.set(identityOf(mention), known ? merged(known, mention) : mention);
  }
  return [...found.values()];
}

function merged(known: FoundMention, again: FoundMention): FoundMention {
  return {
    ...known,
    aliases: uniqStrings([...known.aliases, ...again.aliases]),
    sources: uniqStrings([...known.sources, ...again.sources]),
  };
}

function mergeFound(found: FoundMention[], previous: MentionItem[]): MentionItem[] {
  const before = new Map(previous.map((mention) => [identityOf(mention), mention]));
  const ids = previous.map(({ id }) => id);
  const items = found.map((mention): MentionItem => {
    const known = before.get(identityOf(mention));
    before.delete(identityOf(mention));
    const id = known?.id ?? nextId('m', ids);
    ids.push(id);
    return withAliases(
      {
        reviewed: false,
        ...known,
        id,
        kind: mention.kind,
        name: mention.name,
        sources: mention.sources,
      },
      [...(known?.aliases ?? []), ...mention.aliases],
    );
  });
  const isUsers = ({ dismissed, reviewed, sources }: MentionItem) =>
    dismissed || (reviewed && sources.length === 0);
  return [...items, ...[...before.values()].filter(isUsers)];
}

/** At most ten utterances that say the name. Short forms count only as whole words. */
export function findMentionUtterances(
  { utterances }: Pick<Transcript, 'utterances'>,
  name: string,
  aliases: string[],
): string[] {
  const names = [name, ...aliases].map((one) => one.trim().toLowerCase()).filter(Boolean);
  const long = names.filter((one) => one.length > 3);
  const short = names.filter((one) => one.length <= 3);
  const shortWords = short.length > 0 ? wordRegex(...short) : null;
  const found: string[] = [];
  for (const { id, text } of utterances) {
    const said = text.toLowerCase();
    if (!long.some((one) => said.includes(one)) && !(shortWords && said.search(shortWords) >= 0)) {
      continue;
    }
    found.push(id);
    if (found.length === 10) break;
  }
  return found;
}

// ---- From what is known already

/** Names the people who were given tasks, for a session whose mentions nobody has asked for yet. */
export async function seedMentionsFromExtracts(sessionId: string): Promise<Mentions> {
  const tasks = (await readTasks(sessionId))?.items ?? [];
  return changeMentions(sessionId, async (current) => {
    const items = [...current];
    for (const { assignee = '', sources } of tasks) {
      const name = personNamed(assignee);
      if (!name) continue;
      const identity = identityOf({ kind: 'person', name });
      const index = items.findLastIndex((item) => identityOf(item) === identity);
      const known = items[index];
      if (!known) {
        const id = nextId(
          'm',
          items.map((item) => item.id),
        );
        items.push({ id, kind: 'person', name, sources: uniqStrings(sources), reviewed: false });
      } else if (!known.dismissed) {
        items[index] = { ...known, sources: uniqStrings([...known.sources, ...sources]) };
      }
    }
    return sortByKind(await withOwnerMention(sessionId, items));
  });
}

/** "Jordan" for "PM: Jordan."; empty for "everyone" and the like. */
function personNamed(assignee: string): string {
  const name = assignee
    .trim()
    .replace(/^@+/, '')
    .replace(/^(?:PM|TL|EM|CEO|CTO):\s*/i, '')
    .replace(/[.,;:!?]+$/, '')
    .trim();
  return /^(?:team|everyone|all|us|we|tbd|n\/?a)$/i.test(name) ? '' : cut(name, 256);
}

// ---- What the user does with them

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

function changeMentions(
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
function identityOf({ kind, name }: Pick<MentionItem, 'kind' | 'name'>): string {
  return `${kind}:${name.toLowerCase()}`;
}

const KIND_ORDER: MentionKind[] = ['person', 'project', 'organization'];

function sortByKind(items: MentionItem[]): MentionItem[] {
  return items.toSorted((a, b) => KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind));
}

function withAliases(mention: MentionItem, aliases: string[]): MentionItem {
  const unique = uniqStrings(aliases);
  return { ...mention, aliases: unique.length > 0 ? unique : undefined };
}

function cleanAliases(aliases: string[]): string[] {
  return aliases.map((alias) => cut(alias.trim(), 256)).filter(Boolean);
}

function mentionsPath(sessionId: string): string {
  return join(sessionDir(sessionId), 'mentions.json');
}
