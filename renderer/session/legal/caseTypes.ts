import type { GenericArtifactItemWire } from '../../../shared/records';
import type { TextKey } from '../../../shared/translations';
import type { LegalVocabulary } from '../../parts/legalTokens';

/** How a kind of case item is told: in its card, in a document, in a calendar. */
export interface CaseType {
  /** The field that says it. */
  text: string;
  date?: string;
  /** A word from a fixed list. */
  word: { field: string; vocabulary: LegalVocabulary } | null;
  detail?: { field: string; label: TextKey };
}

export const CASE_TYPES = {
  case_facts: {
    text: 'statement',
    word: { field: 'kind', vocabulary: 'factKind' },
    detail: { field: 'basis', label: 'session.legal.basis' },
  },
  case_developments: {
    text: 'statement',
    word: { field: 'kind', vocabulary: 'devKind' },
    detail: { field: 'earlier', label: 'session.legal.earlier' },
  },
  case_timeline: {
    text: 'event',
    date: 'date',
    word: { field: 'status', vocabulary: 'timelineStatus' },
    detail: { field: 'source', label: 'session.legal.source' },
  },
  case_actors: {
    text: 'name',
    word: { field: 'role', vocabulary: 'actorRole' },
    detail: { field: 'notes', label: 'session.legal.notes' },
  },
  case_deadlines: {
    text: 'description',
    date: 'date',
    word: { field: 'kind', vocabulary: 'deadlineKind' },
    detail: { field: 'basis', label: 'session.legal.basis' },
  },
  case_documents: {
    text: 'item',
    word: { field: 'status', vocabulary: 'docStatus' },
    detail: { field: 'notes', label: 'session.legal.notes' },
  },
  open_questions: { text: 'question', word: null },
} satisfies Record<string, CaseType>;
export type CaseTypeId = keyof typeof CASE_TYPES;

/** Those that were removed, resolved or closed stay in the file only. */
export function visibleRows<Rows extends GenericArtifactItemWire[] | null | undefined>(rows: Rows) {
  return rows?.filter(({ dismissed }) => !dismissed) ?? (rows as Exclude<Rows, unknown[]>);
}
