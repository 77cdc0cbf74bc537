import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { CarriedTask } from '../../shared/contracts/sessionItems';
import type { DynamicMatchWire } from '../../shared/records';
import { parseSessionFile } from '../../shared/sessionFiles';
import { chainUp, type Folder, type ManualFolder, readFolders } from './folders';
import { assertSessionId, sessionDir } from './foundations';
import { listSessionMeta, type SessionMeta } from './sessions';

// ---- Who belongs to a folder

export function matchesDynamic(match: DynamicMatchWire, tags: string[]): boolean {
  const own = new Set(tags.map((tag) => tag.toLowerCase()));
  const has = (tag: string) => own.has(tag.toLowerCase());
  const { allTags = [], anyTags = [] } = match;
  return allTags.every(has) && (anyTags.length === 0 || anyTags.some(has));
}

export interface FolderMember {
  sessionId: string;
  title: string;
}

/** The one manual folder that a session can lie in. */
export function homeFolder(folders: Folder[], sessionId: string): ManualFolder | undefined {
  return folders.find(
    (folder): folder is ManualFolder =>
      folder.kind === 'manual' && folder.sessionIds.includes(sessionId),
  );
}

/** In the order of the session list. The sessions of a manual folder's subfolders belong to it too. */
export async function resolveFolderMembers(folderId: string): Promise<FolderMember[]> {
  const [{ folders }, sessions] = await Promise.all([readFolders(), listSessionMeta()]);
  const folder = folders.find(({ id }) => id === folderId);
  if (!folder) return [];
  return sessions
    .filter(memberTest(folder, folders))
    .map(({ id, title }) => ({ sessionId: id, title }));
}

function memberTest(folder: Folder, folders: Folder[]): (session: SessionMeta) => boolean {
  if (folder.kind === 'dynamic') return ({ tags }) => matchesDynamic(folder.match, tags);
  const filed = new Set(subtree(folders, folder).flatMap(({ sessionIds }) => sessionIds));
  return ({ id }) => filed.has(id);
}

/** The folder and all manual folders below it. A hand-edited file can hold a cycle. */
function subtree(folders: Folder[], top: ManualFolder): ManualFolder[] {
  const found = new Set([top]);
  for (const parent of found) {
    for (const folder of folders) {
      if (folder.kind === 'manual' && folder.parentId === parent.id) found.add(folder);
    }
  }
  return [...found];
}

// ---- What a folder means for its sessions

export interface LensConfig {
  defaultLensId: string | null;
  allowedLensIds: string[];
}

/** Folders hand their lenses down to the sessions below them. */
export async function lensConfigForSession(sessionId: string): Promise<LensConfig> {
  const { folders } = await readFolders();
  const home = homeFolder(folders, sessionId);
  const chain = home ? chainUp(folders, home) : [];
  const defaultLensId = chain.find((folder) => folder.defaultLensId)?.defaultLensId ?? null;
  const inherited = chain.toReversed().flatMap((folder) => folder.allowedLensIds ?? []);
  return {
    defaultLensId,
    allowedLensIds: [...new Set([defaultLensId ?? 'meetings', ...inherited])],
  };
}

const MOST_RELATED_SESSIONS = 15;
const MOST_CARRIED_TASKS = 10;

/** Open tasks of the newest sessions that share a folder with this one. */
export async function gatherCarryOver(sessionId: string): Promise<CarriedTask[]> {
  assertSessionId(sessionId);
  const [{ folders }, sessions] = await Promise.all([readFolders(), listSessionMeta()]);
  const session = sessions.find(({ id }) => id === sessionId);
  if (!session) return [];
  const shared = folders
    .map((folder) =>
      folder.kind === 'manual'
        ? ({ id }: SessionMeta) => folder.sessionIds.includes(id)
        : ({ tags }: SessionMeta) => matchesDynamic(folder.match, tags),
    )
    .filter((belongs) => belongs(session));
  const related = sessions
    .filter((other) => other.id !== sessionId && shared.some((belongs) => belongs(other)))
    .slice(0, MOST_RELATED_SESSIONS);

  const carried: CarriedTask[] = [];
  for (const source of related) {
    for (const task of await openTasks(source.id)) {
      carried.push({
        taskId: task.id,
        title: task.title,
        ...(task.assignee && { assignee: task.assignee }),
        ...(task.deadline && { deadline: task.deadline }),
        sourceSessionId: source.id,
        sourceTitle: source.title,
        sourceStartedAt: source.startedAt,
      });
      if (carried.length === MOST_CARRIED_TASKS) return carried;
    }
  }
  return carried;
}

async function openTasks(sessionId: string) {
  try {
    const text = await readFile(join(sessionDir(sessionId), 'tasks.json'), 'utf8');
    return parseSessionFile('tasks.json', text).items.filter((task) => !task.done);
  } catch {
    return [];
  }
}
