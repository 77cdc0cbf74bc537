import type { FolderWire, SessionListItem } from '../../shared/records';
import { type Crumb, folderCrumbsFor, relativeCrumbs } from '../data/folders';
import type { Layout } from './dateFilter';
import { countNode, type FolderNode } from './sessionGroups';

export type OverviewRow =
  | { kind: 'session'; item: SessionListItem; depth: number }
  | { kind: 'folder'; id: string; name: string; count: number; depth: number };

/** The list as it is drawn, row by row: sessions alone, or under the folders that hold them. */
export function overviewRows(
  items: SessionListItem[],
  layout: Layout,
  folders: FolderWire[],
  currentFolderId: string | null,
): OverviewRow[] {
  if (layout === 'flat') return items.map((item) => ({ kind: 'session', item, depth: 0 }));
  const root: FolderNode = { folderId: '', folderName: '', direct: [], children: new Map() };
  for (const item of items) {
    let node = root;
    for (const crumb of placeBelow(item.session.id, folders, currentFolderId)) {
      node = childOf(node, crumb);
    }
    node.direct.push(item);
  }
  return rowsOf(root, 0);
}

/** The folders between the one on screen and the session. */
export function placeBelow(
  sessionId: string,
  folders: FolderWire[],
  currentFolderId: string | null,
): Crumb[] {
  return relativeCrumbs(folderCrumbsFor(sessionId, folders), currentFolderId);
}

function childOf(node: FolderNode, { id, name }: Crumb): FolderNode {
  const known = node.children.get(id);
  if (known) return known;
  const child: FolderNode = { folderId: id, folderName: name, direct: [], children: new Map() };
  node.children.set(id, child);
  return child;
}

function rowsOf(node: FolderNode, depth: number): OverviewRow[] {
  const children = [...node.children.values()].sort((a, b) =>
    a.folderName.localeCompare(b.folderName),
  );
  return [
    ...node.direct.map((item) => ({ kind: 'session' as const, item, depth })),
    ...children.flatMap((child) => [
      {
        kind: 'folder' as const,
        id: child.folderId,
        name: child.folderName,
        count: countNode(child),
        depth,
      },
      ...rowsOf(child, depth + 1),
    ]),
  ];
}
