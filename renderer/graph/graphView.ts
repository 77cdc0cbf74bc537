import type { FolderGraph, GraphNode } from '../../shared/contracts/folders';
import type { EntityKind } from '../../shared/relations';
import { shownWord } from '../data/relationWords';

// What of a folder's graph is on show, as plain functions.

/** In the order of their filters. */
export const ENTITY_KINDS = ['person', 'organisation', 'project'] as const satisfies EntityKind[];

export function entityChipKey(kind: EntityKind): string {
  return `kind:${kind}`;
}

/** The filter that a node falls under; null for sessions, which always show. */
export function chipKeyOf({ kind, artifactTypeId, entityKind }: GraphNode): string | null {
  if (kind === 'session') return null;
  return kind === 'entity' ? entityChipKey(entityKind ?? 'person') : (artifactTypeId ?? '');
}

/** The types of concepts in the order in which they first occur, and the kinds of entities that do. */
export function chipsOf({ nodes }: FolderGraph): { typeIds: string[]; kinds: EntityKind[] } {
  const keys = new Set(nodes.map(chipKeyOf));
  const typeIds = nodes.flatMap(({ artifactTypeId }) => artifactTypeId ?? []);
  return {
    typeIds: [...new Set(typeIds)],
    kinds: ENTITY_KINDS.filter((kind) => keys.has(entityChipKey(kind))),
  };
}

/**
 * Sessions, the topics that give an overview, and who occurs in several sessions. Whatever else a
 * session holds shows once that is expanded.
 */
export function visibleGraph(
  graph: FolderGraph,
  hidden: ReadonlySet<string>,
  expanded: ReadonlySet<string>,
): Pick<FolderGraph, 'nodes' | 'links'> {
  const { typeIds } = chipsOf(graph);
  const overview = typeIds.includes('topics') ? 'topics' : typeIds[0];
  const nodes = graph.nodes.filter((node) => {
    const key = chipKeyOf(node);
    if (key === null) return true;
    if (hidden.has(key)) return false;
    if (node.sessionIds.some((id) => expanded.has(id))) return true;
    return node.kind === 'entity' ? node.sessionIds.length > 1 : node.artifactTypeId === overview;
  });
  const shown = new Set(nodes.map(({ id }) => id));
  const links = graph.links.filter(({ source, target }) => shown.has(source) && shown.has(target));
  return { nodes, links };
}

/** A session with everything that occurs in it. */
export function nodesAround(graph: FolderGraph, session: GraphNode): string[] {
  const [sessionId = ''] = session.sessionIds;
  const others = graph.nodes.filter(
    ({ kind, sessionIds }) => kind !== 'session' && sessionIds.includes(sessionId),
  );
  return [session, ...others].map(({ id }) => id);
}

export interface RelatedNode {
  node: GraphNode;
  relation: string;
  isOutgoing: boolean;
}

/** What a node is tied to by more than occurring in the same session. */
export function relatedTo({ nodes, links }: FolderGraph, { id }: GraphNode): RelatedNode[] {
  const nodeOf = new Map(nodes.map((node) => [node.id, node]));
  return links.flatMap(({ source, target, relation }) => {
    const isOutgoing = source === id;
    const node =
      relation && (isOutgoing || target === id) && nodeOf.get(isOutgoing ? target : source);
    return node ? [{ node, relation: relationText(relation), isOutgoing }] : [];
  });
}

/** "part_of" reads "part of". */
export function relationText(relation = ''): string {
  return shownWord(relation.replaceAll('_', ' '));
}

/** The graph takes tooltips as HTML, and what binds two things is written by models and by other people. */
export function relationTooltip(relation: string | undefined): string {
  return relationText(relation)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');
}

const MAX_LABEL = 28;

export function shortLabel(label: string): string {
  return label.length > MAX_LABEL ? `${label.slice(0, MAX_LABEL - 1)}…` : label;
}
