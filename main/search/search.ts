import { setTimeout as delay } from 'node:timers/promises';
import { SearchKind, type SearchResult } from '../../shared/contracts/search';
import type { Space } from '../../shared/session';
import { askIndex } from './askIndex';
import { embedTexts, semanticSettings } from './embeddings';
import { catchUp, isFilled } from './reconcile';
import type { Meaning } from './thread/vectors';
import { wordsIn } from './words';

const MEANING_TIMEOUT_MS = 3000;

export interface SearchOptions {
  limit?: number;
  kinds?: SearchKind[];
  space?: Space;
  /** Only among these. */
  sessionIds?: string[];
  /** With one of these two, only what concerns the person is found, also without a query. */
  personId?: string;
  scopeTerms?: string[];
}

/** The sessions in which all words of the query stand, or that are about the same. */
export async function search(
  query: string,
  {
    limit = 50,
    kinds = SearchKind.options,
    space,
    sessionIds,
    personId,
    scopeTerms = personId ? [] : undefined,
  }: SearchOptions = {},
): Promise<SearchResult[]> {
  if (wordsIn(query).length === 0 && !scopeTerms) return [];
  await catchUp();
  const meaning = scopeTerms ? undefined : await meaningOf(query);
  const wanted = { query, limit, kinds, space, sessionIds, personId, scopeTerms, meaning };
  const found = await askIndex('findSessions', wanted);
  if (isFilled(found.madeMs)) return found.results;
  await catchUp();
  return (await askIndex('findSessions', wanted)).results;
}

async function meaningOf(query: string): Promise<Meaning | undefined> {
  const { enabled, embedModel: model } = await semanticSettings();
  if (!enabled || !(await askIndex('hasVectors', model))) return undefined;
  const vectors = await Promise.race([
    embedTexts([query], { timeoutMs: MEANING_TIMEOUT_MS }),
    delay(MEANING_TIMEOUT_MS, null, { ref: false }),
  ]);
  return vectors?.[0] && { model, vector: vectors[0] };
}
