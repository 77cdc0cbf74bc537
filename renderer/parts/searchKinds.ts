import type { SearchKind } from '../../shared/contracts/search';
import type { TextKey } from '../../shared/translations';

/** What is searched, as the user reads it. */
export const KIND_LABEL_KEY: Record<SearchKind, TextKey> = {
  transcript: 'kind.transcript',
  summary: 'kind.summary',
  task: 'kind.task',
  decision: 'kind.decision',
  mention: 'kind.mention',
};

/** The class that gives a kind its pen; what was said and who was named share one. */
export const KIND_COLOR: Record<SearchKind, string> = {
  transcript: 'pen-mention',
  summary: 'pen-summary',
  task: 'pen-task',
  decision: 'pen-decision',
  mention: 'pen-mention',
};
