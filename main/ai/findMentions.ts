import { z } from 'zod';
import {
  type MentionItem,
  MentionKind,
  type Mentions,
  type Transcript,
} from '../../shared/sessionFiles';
import { wordRegex } from '../../shared/words';
import { cut, nextId, uniqStrings } from '../store/foundations';
import { getActiveLensById } from '../store/lenses';
import {
  changeMentions,
  identityOf,
  readMentions,
  sortByKind,
  withAliases,
} from '../store/sessionMentions';
import { ownerPromptHint, withOwnerMention } from './owner';
import { renderExtractPrompts } from './readingContext';
import { type LlmCallMeta, llmExtractArray, normaliseSourceIds } from './structuredOutput';
import { readSummary } from './summary';
import { readTasks } from './tasksAndDecisions';
import { formatTranscriptWithIds, readSessionTranscript } from './transcriptText';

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
