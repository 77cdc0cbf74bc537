import { readdir } from 'node:fs/promises';
import { z } from 'zod';
import type { DynamicMatchWire } from '../../shared/records';
import { Space } from '../../shared/session';
import { tellDeleted } from './deletions';
import { changeJson, cut, isSameList, nextId, readJson, userDataFile } from './foundations';

export const FOLDERS_SCHEMA_VERSION = 3;

const FolderId = z.string().min(1).max(64);
const LensId = z.string().min(1).max(64);
const Tags = z.array(z.string().min(1).max(64));
const MOST_LENSES = 32;

const ManualFolder = z.object({
  id: FolderId,
  name: z.string().min(1).max(128),
  kind: z.literal('manual'),
  space: Space,
  sessionIds: z.array(z.string().min(1).max(64)),
  parentId: FolderId.nullable(),
  bulletColor: z
    .string()
    .regex(/^#[0-9a-fA-F]{6}$/)
    .optional(),
  defaultLensId: LensId.optional(),
  allowedLensIds: z.array(LensId).max(MOST_LENSES).optional(),
});
export type ManualFolder = z.infer<typeof ManualFolder>;

const DynamicFolder = z.object({
  id: FolderId,
  name: z.string().min(1).max(128),
  kind: z.literal('dynamic'),
  space: Space,
  match: z
    .object({ allTags: Tags.optional(), anyTags: Tags.optional() })
    .refine(
      (match) => match.allTags?.length || match.anyTags?.length,
      'dynamic folder must specify allTags or anyTags',
    ),
});
export type DynamicFolder = z.infer<typeof DynamicFolder>;

export const Folder = z.discriminatedUnion('kind', [ManualFolder, DynamicFolder]);
export type Folder = z.infer<typeof Folder>;

const CurrentFile = z.object({
  schemaVersion: z.literal(FOLDERS_SCHEMA_VERSION),
  folders: z.array(Folder),
});
export type FoldersFile = z.infer<typeof CurrentFile>;

/** From before spaces existed, when everything was business. */
const LegacyFile = z
  .object({
    schemaVersion: z.literal([1, 2]),
    folders: z.array(
      z.discriminatedUnion('kind', [
        ManualFolder.omit({ space: true }).extend({ parentId: FolderId.nullish() }),
        DynamicFolder.omit({ space: true }),
      ]),
    ),
  })
  .transform(
    ({ folders }): FoldersFile => ({
      schemaVersion: FOLDERS_SCHEMA_VERSION,
      folders: folders.map((folder) =>
        folder.kind === 'manual'
          ? { ...folder, space: 'business', parentId: folder.parentId ?? null }
          : { ...folder, space: 'business' },
      ),
    }),
  );

export const FoldersFile = z.discriminatedUnion('schemaVersion', [CurrentFile, LegacyFile]);

export function readFolders(): Promise<FoldersFile> {
  return readFoldersAt(foldersPath());
}

/** A missing or damaged file reads as empty, and stays as it is. */
export async function readFoldersAt(path: string): Promise<FoldersFile> {
  const read = await readJson(path, FoldersFile);
  return read.state === 'ok' ? read.value : noFolders();
}

// ---- Changes

export interface NewFolder {
  name: string;
  kind: Folder['kind'];
  space: Space;
  sessionIds?: string[];
  match?: DynamicMatchWire;
  parentId?: string | null;
}

export async function createFolder(init: NewFolder): Promise<Folder> {
  const name = folderName(init.name);
  const takenIds = await idsWithFiles();
  const { folders } = await changeFolders((folders) => {
    const id = nextId('f', [...folders.map((folder) => folder.id), ...takenIds]);
    if (init.kind === 'dynamic') {
      if (init.parentId) throw new Error('dynamic folders cannot be nested');
      if (!init.match) throw new Error('dynamic folder requires match');
      const match = normaliseMatch(init.match);
      return [...folders, { id, name, kind: 'dynamic', space: init.space, match }];
    }
    const parent = init.parentId ? parentFolder(folders, init.parentId) : null;
    const sessionIds = [...new Set(init.sessionIds)];
    return [
      ...takeOut(folders, sessionIds),
      {
        id,
        name,
        kind: 'manual',
        space: parent?.space ?? init.space,
        sessionIds,
        parentId: parent?.id ?? null,
      },
    ];
  });
  return folders.at(-1)!;
}

export function renameFolder(folderId: string, name: string): Promise<Folder> {
  return changeFolder(folderId, (folder) => ({ ...folder, name: folderName(name) }));
}

/** Under another manual folder, or to the top level with null. */
export function moveFolder(folderId: string, parentId: string | null): Promise<Folder> {
  return changeFolder(folderId, (folder, folders) => {
    if (folder.kind !== 'manual') throw new Error('only manual folders can be moved');
    if (parentId === null) return { ...folder, parentId };
    if (parentId === folderId) throw new Error('cannot nest a folder under itself');
    const parent = parentFolder(folders, parentId);
    if (parent.space !== folder.space) {
      throw new Error('cannot move a folder into another space');
    }
    if (chainUp(folders, parent).some((ancestor) => ancestor.id === folderId)) {
      throw new Error('cannot move a folder under one of its descendants');
    }
    return { ...folder, parentId };
  });
}

/** Its child folders move up to its own parent; no session is touched. */
export async function deleteFolder(folderId: string): Promise<void> {
  await changeFolders((folders) => {
    const deleted = folderById(folders, folderId);
    const parentId = deleted.kind === 'manual' ? deleted.parentId : null;
    return folders
      .filter((folder) => folder.id !== folderId)
      .map((folder) =>
        folder.kind === 'manual' && folder.parentId === folderId ? { ...folder, parentId } : folder,
      );
  });
  await tellDeleted('folders', folderId);
}

/** A session lies in one manual folder at most, so it leaves the one it was in. */
export async function addSessionToFolder(folderId: string, sessionId: string): Promise<Folder> {
  const { folders } = await changeFolders((folders) => {
    if (folderById(folders, folderId).kind !== 'manual') {
      throw new Error('cannot add session to a dynamic folder');
    }
    return takeOut(folders, [sessionId], ({ id }) => id !== folderId).map((folder) =>
      folder.id === folderId && folder.kind === 'manual' && !folder.sessionIds.includes(sessionId)
        ? { ...folder, sessionIds: [...folder.sessionIds, sessionId] }
        : folder,
    );
  });
  return folderById(folders, folderId);
}

export function removeSessionFromFolder(folderId: string, sessionId: string): Promise<Folder> {
  return changeFolder(folderId, (folder) => {
    if (folder.kind !== 'manual') {
      throw new Error('cannot remove session from a dynamic folder');
    }
    return { ...folder, sessionIds: folder.sessionIds.filter((id) => id !== sessionId) };
  });
}

export function updateDynamicMatch(folderId: string, match: DynamicMatchWire): Promise<Folder> {
  return changeFolder(folderId, (folder) => {
    if (folder.kind !== 'dynamic') {
      throw new Error('updateDynamicMatch only applies to dynamic folders');
    }
    return { ...folder, match: normaliseMatch(match) };
  });
}

export function setFolderColor(folderId: string, color: string | null): Promise<Folder> {
  return changeFolder(folderId, (folder) => {
    if (folder.kind !== 'manual') throw new Error('only manual folders can have a colour');
    return { ...folder, bulletColor: color ?? undefined };
  });
}

export function setFolderDefaultLens(folderId: string, lensId: string | null): Promise<Folder> {
  return changeFolder(folderId, (folder) => {
    if (folder.kind !== 'manual') throw new Error('only manual folders can have a default lens');
    return { ...folder, defaultLensId: lensId === null ? undefined : cut(lensId, 64) };
  });
}

export function setFolderAllowedLenses(folderId: string, lensIds: string[]): Promise<Folder> {
  return changeFolder(folderId, (folder) => {
    if (folder.kind !== 'manual') throw new Error('only manual folders can have allowed lenses');
    const ids = distinct(lensIds.map((id) => cut(id, 64)).filter((id) => id.trim() !== ''));
    return { ...folder, allowedLensIds: noneIfEmpty(ids.slice(0, MOST_LENSES)) };
  });
}

/** For a lens that was deleted. */
export async function clearLensReferences(lensId: string): Promise<void> {
  await changeFolders((folders) =>
    folders.map((folder) => {
      if (folder.kind !== 'manual') return folder;
      const { defaultLensId, allowedLensIds } = folder;
      if (defaultLensId !== lensId && !allowedLensIds?.includes(lensId)) return folder;
      return {
        ...folder,
        defaultLensId: defaultLensId === lensId ? undefined : defaultLensId,
        allowedLensIds: noneIfEmpty(allowedLensIds?.filter((id) => id !== lensId)),
      };
    }),
  );
}

/** For a session that moved to another space. */
export async function detachSessionFromSpaceMismatchedFolders(
  sessionId: string,
  space: Space,
): Promise<void> {
  await changeFolders((folders) =>
    takeOut(folders, [sessionId], (folder) => folder.space !== space),
  );
}

/**
 * Adds the folders of another profile, with those of their sessions that come along. A folder whose id
 * is taken stays away, and what lay in it moves to the top level. Answers all folders.
 */
export async function takeInFolders(others: Folder[], sessionIds: string[]): Promise<Folder[]> {
  const { folders } = await changeFolders((folders) => {
    const taken = new Set(folders.map(({ id }) => id));
    const news = others.filter(({ id }) => !taken.has(id));
    const ids = new Set(news.map(({ id }) => id));
    const cameAlong = new Set(sessionIds);
    return [
      ...folders,
      ...news.map((folder) =>
        folder.kind === 'manual'
          ? {
              ...folder,
              parentId: ids.has(folder.parentId ?? '') ? folder.parentId : null,
              sessionIds: folder.sessionIds.filter((id) => cameAlong.has(id)),
            }
          : folder,
      ),
    ];
  });
  return folders;
}

/** Writes only when a folder was added, removed or replaced by another record. */
function changeFolders(change: (folders: Folder[]) => Folder[]): Promise<FoldersFile> {
  return changeJson(foldersPath(), FoldersFile, noFolders, (file) => {
    const folders = change(file.folders);
    return isSameList(file.folders, folders) ? undefined : { ...file, folders };
  });
}

async function changeFolder(
  folderId: string,
  change: (folder: Folder, folders: Folder[]) => Folder,
): Promise<Folder> {
  const { folders } = await changeFolders((folders) => {
    const changed = change(folderById(folders, folderId), folders);
    return folders.map((folder) => (folder.id === folderId ? changed : folder));
  });
  return folderById(folders, folderId);
}

function folderById(folders: Folder[], folderId: string): Folder {
  const folder = folders.find(({ id }) => id === folderId);
  if (!folder) throw new Error(`folder ${folderId} not found`);
  return folder;
}

function parentFolder(folders: Folder[], parentId: string): ManualFolder {
  const parent = folders.find(({ id }) => id === parentId);
  if (!parent) throw new Error(`parent folder ${parentId} not found`);
  if (parent.kind !== 'manual') throw new Error('only manual folders may contain subfolders');
  return parent;
}

/** The folder, its parent, and so on up to the top level. */
export function chainUp(folders: Folder[], folder: ManualFolder): ManualFolder[] {
  const chain = [folder];
  let parentId = folder.parentId;
  while (parentId !== null) {
    const parent = folders.find(({ id }) => id === parentId);
    if (parent?.kind !== 'manual' || chain.includes(parent)) break;
    chain.push(parent);
    parentId = parent.parentId;
  }
  return chain;
}

function takeOut(
  folders: Folder[],
  sessionIds: string[],
  from: (folder: Folder) => boolean = () => true,
): Folder[] {
  return folders.map((folder) => {
    if (folder.kind !== 'manual' || !from(folder)) return folder;
    const staying = folder.sessionIds.filter((id) => !sessionIds.includes(id));
    return staying.length === folder.sessionIds.length
      ? folder
      : { ...folder, sessionIds: staying };
  });
}

function folderName(name: string): string {
  const trimmed = cut(name.trim(), 128);
  if (!trimmed) throw new Error('folder name cannot be empty');
  return trimmed;
}

function normaliseMatch({ allTags, anyTags }: DynamicMatchWire): DynamicMatchWire {
  const normalise = (tags: string[] = []) =>
    noneIfEmpty(distinct(tags.map((tag) => cut(tag.trim().toLowerCase(), 64)).filter(Boolean)));
  return { allTags: normalise(allTags), anyTags: normalise(anyTags) };
}

/**
 * Quiz attempts and cached views of a deleted folder stay behind under its id, so a new folder
 * must not take that id.
 */
async function idsWithFiles(): Promise<string[]> {
  const names = await Promise.all(
    ['folder-quiz', 'folder-study-cache'].map((name) =>
      readdir(userDataFile(name)).catch(() => []),
    ),
  );
  return names.flat().map((name) => name.replace(/(-bank)?\.json$/, ''));
}

function foldersPath(): string {
  return userDataFile('folders.json');
}

function noFolders(): FoldersFile {
  return { schemaVersion: FOLDERS_SCHEMA_VERSION, folders: [] };
}

function distinct(texts: string[]): string[] {
  return [...new Set(texts)];
}

function noneIfEmpty(list: string[] | undefined): string[] | undefined {
  return list?.length ? list : undefined;
}
