import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Session, type SessionStatus } from '../../shared/session';
import { readJson, sessionDir } from '../store/foundations';
import { removeTemporaryFiles } from '../store/leftovers';
import { rebuildTimeline, updateSessionRecord } from '../store/sessionFolder';
import { readSessions } from '../store/sessions';
import { isInUse } from '../store/sessionUse';

export interface Recovery {
  recovered: boolean;
  status: SessionStatus;
  reason: 'recovered' | 'already-ready' | 'no-data' | 'not-found';
  found: {
    micChunks: number;
    systemChunks: number;
    screenshots: number;
    hasTranscript: boolean;
    hasVideo: boolean;
  };
}

const NOTHING: Recovery['found'] = {
  micChunks: 0,
  systemChunks: 0,
  screenshots: 0,
  hasTranscript: false,
  hasVideo: false,
};

/** Makes a session that a crash left in the middle a finished one, when it holds anything. */
export async function recoverSession(sessionId: string): Promise<Recovery> {
  const folder = sessionDir(sessionId);
  const read = await readJson(join(folder, 'session.json'), Session).catch(() => null);
  if (read?.state !== 'ok') {
    return { recovered: false, status: 'error', reason: 'not-found', found: NOTHING };
  }
  const { status } = read.value;
  const isBusy = isInUse(sessionId, 'recording') || isInUse(sessionId, 'transcription');
  if (status === 'ready' || isBusy) {
    return { recovered: false, status, reason: 'already-ready', found: NOTHING };
  }
  const { found, isEmpty } = await findData(folder);
  if (isEmpty) return { recovered: false, status, reason: 'no-data', found };

  const lastWriteMs = await newestWriteMs(folder);
  const endedAt = new Date(lastWriteMs ?? Date.now()).toISOString();
  await updateSessionRecord(sessionId, (session) => ({
    ...session,
    status: 'ready',
    endedAt: session.endedAt ?? endedAt,
  }));
  await removeTemporaryFiles(join(folder, 'screenshots'));
  if (!(await exists(join(folder, 'timeline.json')))) rebuildTimeline(sessionId);
  return { recovered: true, status: 'ready', reason: 'recovered', found };
}

/** At start-up nothing is being recorded, so whatever says otherwise was interrupted. */
export async function reconcileStaleSessions(): Promise<{
  recovered: number;
  markedError: number;
}> {
  const counts = { recovered: 0, markedError: 0 };
  for (const { session } of await readSessions().catch(() => [])) {
    if (session.status === 'ready') continue;
    try {
      const { reason } = await recoverSession(session.id);
      if (reason === 'recovered') counts.recovered += 1;
      if (reason !== 'no-data' || session.status === 'error') continue;
      await updateSessionRecord(session.id, (record) => ({
        ...record,
        status: 'error',
        endedAt: record.endedAt ?? new Date().toISOString(),
      }));
      counts.markedError += 1;
    } catch (error) {
      console.error(`[recording] ${session.id} could not be repaired: ${error}`);
    }
  }
  return counts;
}

async function findData(folder: string) {
  const [mic, system, screenshots, cache] = await Promise.all([
    names(folder, 'mic'),
    names(folder, 'system'),
    names(folder, 'screenshots'),
    names(folder, '.cache'),
  ]);
  const isSound = (name: string) => name.endsWith('.wav');
  const found = {
    micChunks: mic.filter(isSound).length,
    systemChunks: system.filter(isSound).length,
    screenshots: screenshots.filter((name) => name !== '.trash').length,
    hasTranscript: await exists(join(folder, 'transcript.json')),
    hasVideo: await exists(join(folder, 'video', 'manifest.json')),
  };
  const isEmpty = !cache.some(isSound) && Object.values(found).every((value) => !value);
  return { found, isEmpty };
}

async function newestWriteMs(folder: string): Promise<number | null> {
  let newest: number | null = null;
  for (const media of ['mic', 'system', 'screenshots', 'video']) {
    const files = (await names(folder, media)).map((name) => join(folder, media, name));
    for (const written of await Promise.all(files.map((file) => stat(file).catch(() => null)))) {
      if (written?.isFile()) newest = Math.max(newest ?? 0, written.mtimeMs);
    }
  }
  return newest;
}

function names(folder: string, media: string): Promise<string[]> {
  return readdir(join(folder, media)).catch(() => []);
}

async function exists(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null)) !== null;
}
