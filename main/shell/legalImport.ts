import { constants } from 'node:fs';
import { appendFile, cp, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { platform } from '../../platform';
import { currentEdition, editionLabel } from '../../shared/editions';
import { Session } from '../../shared/session';
import { exists, readText } from '../core/files';
import { type Folder, readFoldersAt, takeInFolders } from '../store/folders';
import { now, readJson } from '../store/foundations';
import { tMain } from './i18n';

/** Its presence says that the offer has been dealt with. */
const MARKER = '.orbelo-legal-import-v1';
/** What is being copied, and the ids of the sessions that are there; gone when all of it is. */
const UNFINISHED = `${MARKER}.unfinished`;

/** What else of a profile belongs to its meetings. */
const REFERENCE_ENTRIES = [
  'people.json',
  'people',
  'organisations.json',
  'organisations',
  'projects.json',
  'projects',
  'lenses.json',
  'artifactTypes.json',
  'relationTypes.json',
  'dictionary.json',
];

interface ImportPlan {
  folders: Folder[];
  sessionIds: string[];
}

/**
 * The legal edition has data of its own. At its first start it offers to copy the legal work that the
 * main edition has on this computer. An import that came to an end too early is offered again, and
 * goes on where it was.
 */
export async function offerLegalImport(): Promise<void> {
  if (currentEdition() !== 'legal') return;
  const target = platform.app.userDataPath();
  const marker = join(target, MARKER);
  if (await exists(marker)) return;

  const source = join(dirname(target), editionLabel('orbelo'));
  const plan = source === target ? { folders: [], sessionIds: [] } : await planImport(source);
  const hasWork = plan.sessionIds.length > 0 || plan.folders.length > 0;
  const result = hasWork && (await ask(plan)) ? await runImport(source, target, plan) : null;
  if (!result || result.isWhole) {
    await writeFile(marker, now());
    await rm(join(target, UNFINISHED), { recursive: true, force: true });
  }
  if (!result) return;
  await platform.dialogs.message({
    kind: 'information',
    title: tMain('legalImport.title'),
    message: tMain('legalImport.done', { sessions: result.sessions, folders: result.folders }),
    detail: result.isWhole ? undefined : tMain('legalImport.incomplete'),
    buttons: [tMain('common.ok')],
  });
}

async function ask({ folders, sessionIds }: ImportPlan): Promise<boolean> {
  const answer = await platform.dialogs.message({
    kind: 'question',
    title: tMain('legalImport.title'),
    message: tMain('legalImport.message', {
      sessions: sessionIds.length,
      folders: folders.length,
    }),
    detail: tMain('legalImport.detail'),
    buttons: [tMain('legalImport.confirm'), tMain('legalImport.skip')],
    defaultIndex: 0,
    cancelIndex: 1,
  });
  return answer === 0;
}

// ---- What there is to copy

export async function planImport(source: string): Promise<ImportPlan> {
  const { folders } = await readFoldersAt(join(source, 'folders.json'));
  const legal = folders.filter(({ space }) => space === 'legal');
  return { folders: legal, sessionIds: await legalSessionIds(source, legal) };
}

/** Those of the legal space, and those that lie in a legal folder. */
async function legalSessionIds(source: string, folders: Folder[]): Promise<string[]> {
  const filed = new Set(folders.flatMap((folder) => sessionIdsOf(folder)));
  const found: string[] = [];
  for (const name of await readdir(join(source, 'sessions')).catch(() => [])) {
    const path = join(source, 'sessions', name, 'session.json');
    const read = await readJson(path, Session).catch(() => null);
    if (read?.state !== 'ok') continue;
    if (read.value.space === 'legal' || filed.has(read.value.id)) found.push(name);
  }
  return found;
}

function sessionIdsOf(folder: Folder): string[] {
  return folder.kind === 'manual' ? folder.sessionIds : [];
}

// ---- Copying

/** Answers what is there now, from this try and from earlier ones that were cut off. */
export async function runImport(
  source: string,
  target: string,
  { folders, sessionIds }: ImportPlan,
): Promise<{ sessions: number; folders: number; isWhole: boolean }> {
  const unfinished = join(target, UNFINISHED);
  const list = join(unfinished, 'copied');
  const half = join(unfinished, 'half');
  await mkdir(join(target, 'sessions'), { recursive: true });
  await mkdir(unfinished, { recursive: true });
  let isWhole = true;

  /** Nothing gets its name before all of it is there. False: it could not be copied. */
  const copy = async (name: string, beforeItIsThere?: () => Promise<void>): Promise<boolean> => {
    try {
      await rm(half, { recursive: true, force: true });
      await cp(join(source, name), half, {
        recursive: true,
        preserveTimestamps: true,
        mode: constants.COPYFILE_FICLONE,
      });
      await beforeItIsThere?.();
      await rename(half, join(target, name));
      return true;
    } catch (error) {
      console.error(`[legal-import] ${name} failed: ${error}`);
      isWhole = false;
      // On a full disk the program itself needs the room.
      await rm(half, { recursive: true, force: true });
      return false;
    }
  };

  const ofEarlierTries = new Set((await readText(list))?.split('\n'));
  const missing: string[] = [];
  const copied: string[] = [];
  for (const id of sessionIds) {
    const name = join('sessions', id);
    if (await exists(join(target, name))) {
      // Otherwise this profile has a session of its own by that name.
      if (ofEarlierTries.has(id)) copied.push(id);
    } else if (await copy(name, () => appendFile(list, `${id}\n`))) copied.push(id);
    else missing.push(id);
  }
  for (const name of REFERENCE_ENTRIES) {
    if (!(await exists(join(target, name))) && (await exists(join(source, name)))) await copy(name);
  }
  // What is missing finds its folder when the next try brings it.
  const all = await takeInFolders(folders, [...copied, ...missing]);
  const isThere = (folder: Folder) =>
    all.some(({ id, name }) => id === folder.id && name === folder.name);
  return { sessions: copied.length, folders: folders.filter(isThere).length, isWhole };
}
