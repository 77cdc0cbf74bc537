import type { SessionListItem } from '../../shared/records';

/** A list of sessions grouped by their folders. */
export interface FolderNode {
  folderId: string;
  folderName: string;
  /** Filed in this very folder. */
  direct: SessionListItem[];
  children: Map<string, FolderNode>;
}

export function countNode(node: FolderNode): number {
  let count = node.direct.length;
  for (const child of node.children.values()) count += countNode(child);
  return count;
}

/** Rows that belong to sessions, together under each session, in the order in which it first appears. */
export function groupBySession<Row extends { sessionId: string; sessionTitle: string }>(
  rows: Row[],
): Map<string, { title: string; items: Row[] }> {
  const groups = new Map<string, { title: string; items: Row[] }>();
  for (const row of rows) {
    const group = groups.get(row.sessionId);
    if (group) group.items.push(row);
    else groups.set(row.sessionId, { title: row.sessionTitle, items: [row] });
  }
  return groups;
}
