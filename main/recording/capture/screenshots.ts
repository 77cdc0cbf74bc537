import { mkdir, readdir, readFile, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Session } from '../../../shared/session';
import { isMissing } from '../../core/files';
import { readJson, sessionDir } from '../../store/foundations';
import {
  type DuplicateLimits,
  type Fingerprint,
  isNearDuplicate,
  scoreFrame,
} from './nearDuplicates';

export interface Reduction {
  before: number;
  kept: number;
  dropped: number;
  bytesReclaimed: number;
}

export function screenshotsDir(sessionId: string): string {
  return join(sessionDir(sessionId), 'screenshots');
}

export function screenshotPath(sessionId: string, index: number): string {
  return join(screenshotsDir(sessionId), `${String(index).padStart(6, '0')}.jpg`);
}

/** -1 when there is none. */
export async function highestScreenshot(sessionId: string): Promise<number> {
  const names = await jpegNames(sessionId);
  return Math.max(-1, ...names.slice(-1).map((name) => Number.parseInt(name, 10)));
}

/**
 * Thins out a session's screenshots: of those closer together than `minIntervalSec`, and with
 * `dedup` of those that look the same, only the first stays. The others go to `.trash/`.
 */
export async function reduceScreenshots(
  sessionId: string,
  { dedup, minIntervalSec = 0 }: { dedup?: DuplicateLimits | null; minIntervalSec?: number },
): Promise<Reduction> {
  const names = await jpegNames(sessionId);
  const folder = screenshotsDir(sessionId);
  const session = await readJson(join(sessionDir(sessionId), 'session.json'), Session);
  const intervalSec = (session.state === 'ok' && session.value.screenshotIntervalSec) || 1;
  const inTrash = new Set(await readdir(join(folder, '.trash')).catch(() => []));
  let last: { atSec: number; score: Fingerprint | null } | null = null;
  let [dropped, bytesReclaimed] = [0, 0];
  for (const name of names) {
    const atSec = Number.parseInt(name, 10) * intervalSec;
    const isTooSoon: boolean = last !== null && atSec - last.atSec < minIntervalSec;
    const score: Fingerprint | null = dedup && !isTooSoon ? await scoreFile(folder, name) : null;
    const looksSame = dedup && score && last?.score && isNearDuplicate(score, last.score, dedup);
    if (!isTooSoon && !looksSame) {
      last = { atSec, score };
      continue;
    }
    try {
      bytesReclaimed += await moveToTrash(folder, name, inTrash);
      dropped += 1;
    } catch (error) {
      console.error(`[screenshots] could not move ${sessionId}/${name} to the trash: ${error}`);
    }
  }
  return { before: names.length, kept: names.length - dropped, dropped, bytesReclaimed };
}

/** Null for a picture that can't be read: it is kept. */
async function scoreFile(folder: string, name: string): Promise<Fingerprint | null> {
  try {
    return await scoreFrame(await readFile(join(folder, name)));
  } catch {
    return null;
  }
}

/** The trash is there to undo a reduction, so nothing in it is written over. */
async function moveToTrash(folder: string, name: string, inTrash: Set<string>): Promise<number> {
  await mkdir(join(folder, '.trash'), { recursive: true });
  const { size } = await stat(join(folder, name));
  let free = name;
  for (let copy = 1; inTrash.has(free); copy++) free = name.replace('.jpg', `-${copy}.jpg`);
  await rename(join(folder, name), join(folder, '.trash', free));
  inTrash.add(free);
  return size;
}

/** In order of their numbers, which all have the same length. */
async function jpegNames(sessionId: string): Promise<string[]> {
  try {
    const names = await readdir(screenshotsDir(sessionId));
    return names.filter((name) => /^\d+\.jpg$/.test(name)).sort();
  } catch (error) {
    if (isMissing(error)) return [];
    throw error;
  }
}
