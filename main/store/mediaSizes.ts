import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { z } from 'zod';
import { coalescedAtomicWrite } from '../core/files';
import { mapInParallel } from '../core/sharedWork';
import { userDataFile } from './foundations';
import { statOf } from './keptFiles';

export const MEDIA_FOLDERS = ['mic', 'system', 'screenshots', 'video'] as const;
export type MediaFolder = (typeof MEDIA_FOLDERS)[number];

const Measure = z.object({
  mtimeMs: z.number(),
  /** Regular files directly inside, and their total size. */
  count: z.number(),
  bytes: z.number(),
  firstJpg: z.string().optional(),
});
export type Measure = z.infer<typeof Measure>;

const NOTHING: Measure = { mtimeMs: 0, count: 0, bytes: 0 };
/** File systems round times: a folder this young can still change within the same time. */
const SETTLED_MS = 2000;

// An hour of recording is some 2,000 files, so each folder is measured once and then looked up by
// its time. Keys are "<session id>/<folder>".
let measures: Promise<Map<string, unknown>> | null = null;
let unsaved = false;

/** `stillWritten`: files that grow don't change their folder's time, so nothing is kept. */
export async function measureMedia(
  sessionPath: string,
  folder: MediaFolder,
  stillWritten: boolean,
): Promise<Measure> {
  const path = join(sessionPath, folder);
  const key = `${basename(sessionPath)}/${folder}`;
  const known = await keptMeasures();
  const found = await statOf(path);
  if (!found) return NOTHING;
  const { mtimeMs } = found;
  const before = Measure.safeParse(known.get(key)).data;
  if (!stillWritten && before?.mtimeMs === mtimeMs) return before;

  const measure = await measureFolder(path, mtimeMs).catch(() => null);
  // Moved to the trash meanwhile, or damaged: the other sessions are listed all the same.
  if (!measure) return NOTHING;
  if (!stillWritten && Date.now() - mtimeMs > SETTLED_MS) {
    known.set(key, measure);
    unsaved = true;
  }
  return measure;
}

/** Keeps the measures for the next start, without those of sessions that are gone. */
export async function saveMeasures(sessionIds: Set<string>): Promise<void> {
  const known = await keptMeasures();
  for (const key of known.keys()) {
    if (!sessionIds.has(key.slice(0, key.indexOf('/')))) {
      known.delete(key);
      unsaved = true;
    }
  }
  if (!unsaved) return;
  unsaved = false;
  coalescedAtomicWrite(measuresPath(), JSON.stringify(Object.fromEntries(known))).catch(() => {});
}

async function measureFolder(path: string, mtimeMs: number): Promise<Measure> {
  const entries = await readdir(path, { withFileTypes: true });
  const names = entries.filter((entry) => entry.isFile()).map((entry) => entry.name);
  const sizes = await mapInParallel(names, 8, async (name) => {
    const found = await statOf(join(path, name));
    return found?.size ?? 0; // deleted meanwhile
  });
  const firstJpg = names.filter((name) => name.endsWith('.jpg')).sort()[0];
  return {
    mtimeMs,
    count: names.length,
    bytes: sizes.reduce((sum, size) => sum + size, 0),
    ...(firstJpg && { firstJpg }),
  };
}

/** As they stand in the file, for its thousands of records are checked one at a time. */
function keptMeasures(): Promise<Map<string, unknown>> {
  measures ??= readFile(measuresPath(), 'utf8')
    .then((text) => new Map(Object.entries(JSON.parse(text))))
    .catch(() => new Map());
  return measures;
}

function measuresPath(): string {
  return userDataFile('media-sizes.json');
}
