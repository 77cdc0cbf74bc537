import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import type { IconName } from '../ui/icons';

export type ManualFolder = Extract<FolderWire, { kind: 'manual' }>;
export type DynamicFolder = Extract<FolderWire, { kind: 'dynamic' }>;

/** One step of the way from a top-level folder down. */
export interface Crumb {
  id: string;
  name: string;
}

export const FOLDER_COLOR_PALETTE = [
  '#f87171',
  '#fb923c',
  '#fbbf24',
  '#a3e635',
  '#34d399',
  '#22d3ee',
  '#60a5fa',
  '#a78bfa',
  '#f472b6',
  '#e879f9',
] as const;

/** A manual folder holds the sessions of its whole subtree, a dynamic one every session with its tags. */
export function filterByFolder(
  items: SessionListItem[],
  folder: FolderWire,
  allFolders: FolderWire[],
): SessionListItem[] {
  if (folder.kind === 'dynamic') return items.filter((item) => matchesTags(item, folder));
  const filed = collectManualSessionIds(folder, allFolders);
  return items.filter((item) => filed.has(item.session.id));
}

export function collectManualSessionIds(root: FolderWire, allFolders: FolderWire[]): Set<string> {
  const below = collectFolderDescendantIds(allFolders, root.id);
  const subtree = [root, ...allFolders.filter((folder) => below.has(folder.id))];
  return new Set(subtree.flatMap((folder) => (folder.kind === 'manual' ? folder.sessionIds : [])));
}

export function collectFolderDescendantIds(allFolders: FolderWire[], rootId: string): Set<string> {
  const found = new Set<string>();
  const open = [rootId];
  for (let id = open.pop(); id !== undefined; id = open.pop()) {
    for (const folder of manualFolders(allFolders)) {
      // A file edited by hand may hold a circle.
      if (folder.parentId !== id || folder.id === rootId || found.has(folder.id)) continue;
      found.add(folder.id);
      open.push(folder.id);
    }
  }
  return found;
}

/** A folder never goes into itself or below itself, and only manual folders hold others. */
export function canMoveUnder(
  folderId: string,
  newParentId: string,
  folders: FolderWire[],
): boolean {
  const manual = manualFolders(folders);
  const moved = manual.find((folder) => folder.id === folderId);
  if (!moved || folderId === newParentId || moved.parentId === newParentId) return false;
  return (
    manual.some((folder) => folder.id === newParentId) &&
    !collectFolderDescendantIds(folders, folderId).has(newParentId)
  );
}

export function manualFolders(folders: FolderWire[]): ManualFolder[] {
  return folders.filter((folder) => folder.kind === 'manual');
}

/** Only manual folders nest, so every dynamic one stands at the top. */
export function rootFolders(folders: FolderWire[]): FolderWire[] {
  return folders.filter((folder) => folder.kind === 'dynamic' || !folder.parentId);
}

export function childFolders(parent: FolderWire, folders: FolderWire[]): ManualFolder[] {
  return manualFolders(folders).filter((folder) => folder.parentId === parent.id);
}

/** The first colour that no folder has yet. */
export function pickNewFolderColor(folders: FolderWire[]): string {
  const manual = manualFolders(folders);
  const taken = new Set(manual.map((folder) => folder.bulletColor?.toLowerCase()));
  const free = FOLDER_COLOR_PALETTE.find((color) => !taken.has(color));
  return (
    free ??
    FOLDER_COLOR_PALETTE[manual.length % FOLDER_COLOR_PALETTE.length] ??
    FOLDER_COLOR_PALETTE[0]
  );
}

/** The icon inside a manual folder's bullet tells how its sessions are read. */
export function badgeIconFor(folder: ManualFolder, space: Space): IconName {
  const lens = folder.defaultLensId;
  if (lens === 'student') return 'graduation-cap';
  if (lens === 'legal') return 'scale';
  if (lens && lens !== 'meetings') return 'briefcase';
  if (space === 'study') return 'graduation-cap';
  return space === 'legal' ? 'scale' : 'folder';
}

/** The folder that a session is filed in, with its ancestors; the deepest when several claim it. */
export function folderCrumbsFor(sessionId: string, folders: FolderWire[]): Crumb[] {
  let deepest: Crumb[] = [];
  for (const owner of manualFolders(folders)) {
    if (!owner.sessionIds.includes(sessionId)) continue;
    const chain = folderChainFor(owner.id, folders);
    if (chain.length > deepest.length) deepest = chain;
  }
  return deepest;
}

export function folderChainFor(folderId: string, folders: FolderWire[]): Crumb[] {
  const byId = new Map(manualFolders(folders).map((folder) => [folder.id, folder]));
  const chain: Crumb[] = [];
  const visited = new Set<string>();
  let folder = byId.get(folderId);
  while (folder && !visited.has(folder.id)) {
    visited.add(folder.id);
    chain.unshift({ id: folder.id, name: folder.name });
    folder = folder.parentId === null ? undefined : byId.get(folder.parentId);
  }
  return chain;
}

/** What a page about one folder still has to say of a session's place. */
export function relativeCrumbs(fullCrumbs: Crumb[], currentFolderId: string | null): Crumb[] {
  return fullCrumbs.slice(fullCrumbs.findIndex((crumb) => crumb.id === currentFolderId) + 1);
}

export function bulletColorFor(sessionId: string, folders: FolderWire[]): string | undefined {
  const home = folderCrumbsFor(sessionId, folders).at(-1);
  const folder = manualFolders(folders).find((candidate) => candidate.id === home?.id);
  return folder?.bulletColor;
}

/** Filed in a folder, or found by one. */
export function isOrganized(item: SessionListItem, folders: FolderWire[]): boolean {
  return folders.some((folder) => {
    if (folder.kind === 'manual') return folder.sessionIds.includes(item.session.id);
    const { allTags, anyTags } = folder.match;
    return Boolean(allTags?.length || anyTags?.length) && matchesTags(item, folder);
  });
}

function matchesTags({ session }: SessionListItem, { match }: DynamicFolder): boolean {
  const tags = new Set((session.tags ?? []).map((tag) => tag.toLowerCase()));
  const { allTags = [], anyTags = [] } = match;
  return (
    allTags.every((tag) => tags.has(tag)) &&
    (anyTags.length === 0 || anyTags.some((tag) => tags.has(tag)))
  );
}
