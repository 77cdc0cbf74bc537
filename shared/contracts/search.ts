import { z } from 'zod';
import { SEARCH_KINDS } from '../choices';
import { Id, SessionStatus, Space } from '../session';
import { Count, Empty } from './common';

export const SearchKind = z.enum(SEARCH_KINDS);
export type SearchKind = z.infer<typeof SearchKind>;

export const SearchResult = z.object({
  sessionId: z.string(),
  sessionTitle: z.string(),
  startedAt: z.string(),
  status: SessionStatus,
  score: z.number(),
  totalMatches: Count,
  snippets: z.array(
    z.object({
      kind: SearchKind,
      text: z.string(),
      atSec: z.number().nonnegative().optional(),
      utteranceId: z.string().optional(),
    }),
  ),
});
export type SearchResult = z.infer<typeof SearchResult>;

/** How far search by meaning can be used. */
export const SemanticStatus = z.object({
  // Switched on in the settings.
  enabled: z.boolean(),
  model: z.string(),
  // This computer can do it at all.
  available: z.boolean(),
  modelInstalled: z.boolean(),
  embedded: Count,
  total: Count,
  // A pass over the index is running.
  embedding: z.boolean(),
});
export type SemanticStatus = z.infer<typeof SemanticStatus>;

export const search = {
  'search:run': {
    input: z.object({
      query: z.string().max(1024),
      limit: z.int().min(1).max(200).optional(),
      kinds: z.array(SearchKind).min(1).optional(),
      // Only what names this person, or is linked to them.
      personId: Id.optional(),
      space: Space.optional(),
      // Only among these: others may fill the whole answer.
      sessionIds: z.array(Id).optional(),
    }),
    output: z.object({ results: z.array(SearchResult) }),
  },
  'searchIndex:status': { input: Empty, output: SemanticStatus },
  'searchIndex:setSemantic': {
    input: z.object({ enabled: z.boolean(), embedModel: z.string().min(1).max(128).optional() }),
    output: SemanticStatus,
  },
  'searchIndex:startEmbedding': { input: Empty, output: SemanticStatus },
};
