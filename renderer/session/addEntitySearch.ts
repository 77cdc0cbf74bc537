import type { MentionItemWire } from '../../shared/contracts/sessionItems';
import type { MentionKind } from '../../shared/sessionFiles';

export const MENTION_KINDS = ['person', 'organization', 'project'] as const;
export type Tab = 'all' | MentionKind;

/** A record of the directory that can be added to a meeting. */
export interface EntityRow {
  kind: MentionKind;
  id: string;
  name: string;
  aliases: string[];
  photoFile?: string;
  isAttached: boolean;
}

const MOST_ROWS = 40;

/** What the query finds, those that begin with it first, and what could be made of it. */
export function searchEntities(
  rows: EntityRow[],
  query: string,
  tab: Tab,
): { results: EntityRow[]; createKinds: MentionKind[] } {
  const wanted = query.trim().toLowerCase();
  const begins = ({ name }: EntityRow) => Number(name.toLowerCase().startsWith(wanted));
  const results = rows
    .filter(({ kind }) => tab === 'all' || kind === tab)
    .filter(({ name, aliases }) =>
      [name, ...aliases].some((one) => one.toLowerCase().includes(wanted)),
    )
    .sort((a, b) => begins(b) - begins(a) || a.name.localeCompare(b.name))
    .slice(0, MOST_ROWS);
  const isKnown = (kind: MentionKind) =>
    rows.some((row) => row.kind === kind && row.name.toLowerCase() === wanted);
  const kinds = tab === 'all' ? MENTION_KINDS : [tab];
  return { results, createKinds: wanted ? kinds.filter((kind) => !isKnown(kind)) : [] };
}

/** The directory's id that a mention is linked to. */
export function linkedId({ personId, organisationId, projectId }: MentionItemWire) {
  return personId ?? organisationId ?? projectId;
}
