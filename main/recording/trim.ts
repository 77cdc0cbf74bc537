import { copyFile, link, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type Decisions,
  parseSessionFile,
  type SessionFileName,
  serializeSessionFile,
  type Tasks,
} from '../../shared/sessionFiles';
import { inTurn, isMissing, readText } from '../core/files';
import { sessionDir, sessionsRoot } from '../store/foundations';
import { forgetFilesIn } from '../store/keptFiles';
import { TRACKS, type Track } from '../store/sessionFolder';
import { claimSession } from '../store/sessionUse';
import { buildTimeline } from '../store/timeline';
import { type Chunk, listChunks } from './sound/chunks';
import { BYTES_PER_SEC, WAV_HEADER_BYTES, wavHeader, wavSeconds } from './sound/wav';
import {
  trimmedCover,
  trimNotes,
  trimRecord,
  trimTranscript,
  type Window,
  withSources,
} from './trimmedTexts';

// Everything that a trim changes is first made anew beside the sessions. One rename makes it valid;
// only then the old files go. Whatever ends the program leaves the old session or the new one.

/** Its name is no session's id, so no list shows it. */
const stagingRoot = () => join(sessionsRoot(), '.trims');
const UNFINISHED = '.making';
const NOTES = 'notes-timeline.json';

/** Keeps this stretch of a recording, and drops the rest for good. Answers how long it is now. */
export async function trimSession(
  sessionId: string,
  { startSec, endSec }: { startSec: number; endSec: number | null },
): Promise<{ keptDurationSec: number }> {
  const folder = sessionDir(sessionId);
  if (startSec < 0) throw new Error('startSec must be >= 0');
  if (endSec !== null && endSec <= startSec) throw new Error('endSec must be > startSec');
  const kept: Window = { startSec, endSec: endSec ?? Number.POSITIVE_INFINITY };

  const claims: (() => void)[] = [];
  try {
    // Nobody records, transcribes, edits or deletes it meanwhile.
    for (const use of ['recording', 'transcription'] as const) {
      claims.push(claimSession(sessionId, use));
    }
    const files = ['session.json', 'transcript.json', 'tasks.json', 'decisions.json', NOTES];
    const keptDurationSec = await inTurns(
      files.map((name) => join(folder, name)),
      async () => {
        const staged = join(stagingRoot(), sessionId);
        const making = staged + UNFINISHED;
        await rm(making, { recursive: true, force: true });
        await mkdir(making, { recursive: true });
        const lengthSec = await writeTrimmed(sessionId, folder, making, kept).catch(
          async (error) => {
            await rm(making, { recursive: true, force: true });
            throw error;
          },
        );
        await rename(making, staged);
        await takeOver(sessionId);
        return lengthSec;
      },
    );
    await buildTimeline(sessionId).catch(() => {});
    return { keptDurationSec };
  } finally {
    for (const letGo of claims) letGo();
  }
}

/** Finishes what the program's end cut short. */
export async function finishTrims(): Promise<void> {
  const names = await readdir(stagingRoot()).catch(() => []);
  for (const name of names) {
    if (name.endsWith(UNFINISHED)) {
      await rm(join(stagingRoot(), name), { recursive: true, force: true });
    } else {
      await takeOver(name);
    }
  }
}

/** Can be repeated: what was moved already is no longer there to be moved. */
async function takeOver(sessionId: string): Promise<void> {
  const staged = join(stagingRoot(), sessionId);
  const folder = sessionDir(sessionId);
  for (const name of await readdir(staged)) {
    const old = join(folder, name);
    // Pictures that were thinned out before can still be taken back.
    await rename(join(old, '.trash'), join(staged, name, '.trash')).catch(() => {});
    // A file takes the place of the old one at once; a folder with something in it has to go first.
    await rename(join(staged, name), old).catch(async () => {
      await rm(old, { recursive: true, force: true });
      await rename(join(staged, name), old);
    });
  }
  await rm(join(folder, '.cache'), { recursive: true, force: true });
  await rm(join(folder, 'timeline.json'), { force: true });
  await rm(staged, { recursive: true, force: true });
  forgetFilesIn(folder);
}

async function writeTrimmed(
  sessionId: string,
  folder: string,
  dest: string,
  kept: Window,
): Promise<number> {
  const read = async <F extends SessionFileName>(name: F) => {
    const text = await readText(join(folder, name));
    return text === null ? null : parseSessionFile(name, text);
  };
  // All of them before the first file is written: one that is damaged ends the trim here.
  const [session, transcript, tasks, decisions, notes] = await Promise.all([
    read('session.json'),
    read('transcript.json'),
    read('tasks.json'),
    read('decisions.json'),
    readText(join(folder, NOTES)),
  ]);
  if (!session) throw new Error('this session has no record');
  if (session.status !== 'ready' && session.status !== 'error') {
    throw new Error(`this session is still ${session.status}`);
  }

  const lengths = await Promise.all(
    TRACKS.map((track) => trimTrack(sessionId, track, join(dest, track), kept)),
  );
  const lengthSec = Math.max(...lengths);
  const pictures = await trimScreenshots(folder, dest, session.screenshotIntervalSec || 1, kept);

  const write = <F extends SessionFileName>(
    name: F,
    value: Parameters<typeof serializeSessionFile<F>>[1],
  ) => writeFile(join(dest, name), serializeSessionFile(name, value), { flush: true });
  const spoken = transcript && trimTranscript(transcript, kept);
  const ids = new Set(spoken?.utterances.map(({ id }) => id));
  await write('session.json', {
    ...trimRecord(session, kept, lengthSec),
    thumbnail: trimmedCover(session.thumbnail, pictures),
  });
  if (spoken) await write('transcript.json', spoken);
  if (tasks) await write('tasks.json', withSources<Tasks>(tasks, ids));
  if (decisions) await write('decisions.json', withSources<Decisions>(decisions, ids));
  if (notes !== null) await writeFile(join(dest, NOTES), trimNotes(notes, kept), { flush: true });
  return lengthSec;
}

/** Cut at the sample, so that what was said keeps its second in both tracks. */
async function trimTrack(
  sessionId: string,
  track: Track,
  dest: string,
  { startSec, endSec }: Window,
): Promise<number> {
  const endOf = ({ startSec, bytes }: Chunk) => startSec + wavSeconds(bytes);
  const chunks = await listChunks(sessionId, track);
  const kept = chunks.filter((chunk) => endOf(chunk) > startSec && chunk.startSec < endSec);
  const [first] = kept;
  if (chunks.length === 0) return 0;
  await mkdir(dest);
  for (const chunk of kept) {
    const name = `${String(chunk.index - first!.index).padStart(6, '0')}.wav`;
    const isWhole = chunk !== first && endOf(chunk) <= endSec;
    if (isWhole) await linkOrCopy(chunk.path, join(dest, name));
    else await writeCut(chunk, join(dest, name), startSec, endSec, chunk === first);
  }
  return first ? Math.min(endSec, endOf(kept.at(-1)!)) - startSec : 0;
}

/** A first chunk that begins late, as after a lost one, gets the silence before it. */
async function writeCut(
  chunk: Chunk,
  dest: string,
  startSec: number,
  endSec: number,
  isFirst: boolean,
): Promise<void> {
  const bytesOf = (sec: number) => 2 * Math.round((sec * BYTES_PER_SEC) / 2);
  const samples = (await readFile(chunk.path)).subarray(WAV_HEADER_BYTES);
  const from = bytesOf(Math.max(0, startSec - chunk.startSec));
  const to = Math.min(samples.length, bytesOf(endSec - chunk.startSec));
  const silence = isFirst ? bytesOf(Math.max(0, chunk.startSec - startSec)) : 0;
  const sound = Buffer.concat([Buffer.alloc(silence), samples.subarray(from, to)]);
  await writeFile(dest, Buffer.concat([wavHeader(sound.length), sound]), { flush: true });
}

/**
 * Only a screen that has changed leaves a picture: the one that stood at the start goes along. Answers the
 * new names by the old ones.
 */
async function trimScreenshots(
  folder: string,
  dest: string,
  intervalSec: number,
  { startSec, endSec }: Window,
): Promise<Map<string, string>> {
  const renamed = new Map<string, string>();
  const names = await readdir(join(folder, 'screenshots')).catch((error) => {
    if (isMissing(error)) return null;
    throw error;
  });
  if (!names) return renamed;
  await mkdir(join(dest, 'screenshots'));
  const first = Math.floor(startSec / intervalSec);
  const last = Math.ceil(endSec / intervalSec) - 1;
  const pictures = names
    .filter((name) => /^\d+\.jpg$/.test(name))
    .map((name) => ({ name, index: Number.parseInt(name, 10) }));
  const standing = pictures.reduce(
    (newest, { index }) => (index <= first ? Math.max(newest, index) : newest),
    0,
  );
  for (const { name, index } of pictures) {
    if (index < standing || index > last) continue;
    const trimmed = `${String(Math.max(0, index - first)).padStart(6, '0')}.jpg`;
    await linkOrCopy(join(folder, 'screenshots', name), join(dest, 'screenshots', trimmed));
    renamed.set(`screenshots/${name}`, `screenshots/${trimmed}`);
  }
  return renamed;
}

/** Two names for one file take no room; some disks know only one. */
async function linkOrCopy(path: string, dest: string): Promise<void> {
  await link(path, dest).catch(() => copyFile(path, dest));
}

/** Holds the turns of several files; nobody else takes more than one. */
function inTurns<T>([path, ...others]: string[], task: () => Promise<T>): Promise<T> {
  return path === undefined ? task() : inTurn(path, () => inTurns(others, task));
}
