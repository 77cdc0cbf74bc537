import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Session } from '../../shared/session';
import { sessionDir, sessionsRoot } from '../store/foundations';
import { updateSessionRecord } from '../store/sessionFolder';
import { claimSession } from '../store/sessionUse';
import { document, writeSession } from '../store/testSessions';
import { listChunks } from './sound/chunks';
import { BYTES_PER_SEC, WAV_HEADER_BYTES, wavHeader } from './sound/wav';
import { finishTrims, trimSession } from './trim';
import { trimRecord } from './trimmedTexts';

const CHUNK_SEC = 5;
const LENGTH_SEC = 40;

/** Every sample of the microphone says which tenth of a second it was recorded in. */
async function recorded(id: string, files: Record<string, unknown> = {}): Promise<void> {
  const said = Array.from({ length: LENGTH_SEC / 2 }, (_, index) => ({
    id: `u${index}`,
    speakerId: 'spk_self',
    startSec: 2 * index,
    endSec: 2 * index + 2,
    text: `said ${index}`,
  }));
  const task = (id: string, sources: string[]) => ({ id, title: id, sources, reviewed: false });
  const pictures = Array.from({ length: LENGTH_SEC }, (_, index) => [
    `screenshots/${String(index).padStart(6, '0')}.jpg`,
    `picture ${index}`,
  ]);
  const chunks = Array.from({ length: LENGTH_SEC / CHUNK_SEC }, (_, index) => [
    `mic/${String(index).padStart(6, '0')}.wav`,
    '',
  ]);
  await writeSession(
    id,
    { endedAt: '2026-01-01T09:00:40.000Z' },
    {
      'transcript.json': document(id, { speakers: [], utterances: said }),
      'tasks.json': document(id, {
        items: [task('gone', ['u1']), task('kept', ['u1', 'u8']), task('mine', [])],
      }),
      ...Object.fromEntries([...pictures, ...chunks]),
      ...files,
    },
  );
  for (const [index, [path]] of chunks.entries()) {
    const samples = Int16Array.from({ length: (CHUNK_SEC * BYTES_PER_SEC) / 2 }, (_, at) =>
      Math.floor((index * CHUNK_SEC + (2 * at) / BYTES_PER_SEC) * 10),
    );
    const wav = Buffer.concat([wavHeader(samples.byteLength), Buffer.from(samples.buffer)]);
    await writeFile(join(sessionDir(id), path!), wav);
  }
}

const read = async (id: string, file: string) =>
  JSON.parse(await readFile(join(sessionDir(id), file), 'utf8'));

/** What every file of a session holds. */
async function contentOf(id: string): Promise<Record<string, string>> {
  const names = await readdir(sessionDir(id), { recursive: true, withFileTypes: true });
  const files = names
    .filter((name) => name.isFile())
    .map((name) => join(name.parentPath, name.name));
  const texts = files.sort().map(async (path) => [path, await readFile(path, 'latin1')] as const);
  return Object.fromEntries(await Promise.all(texts));
}

test('what was said keeps its sound and its picture; what the user added stays', async () => {
  await recorded('cut');
  expect(await trimSession('cut', { startSec: 12, endSec: 31 })).toEqual({ keptDurationSec: 19 });

  const chunks = await listChunks('cut', 'mic');
  expect(chunks.map(({ startSec }) => startSec)).toEqual([0, 3, 8, 13, 18]);
  const { utterances } = await read('cut', 'transcript.json');
  expect(utterances[0]).toMatchObject({ text: 'said 6', startSec: 0, endSec: 2 });
  for (const { text, startSec } of utterances) {
    const chunk = chunks.findLast((one) => one.startSec <= startSec)!;
    const wav = await readFile(chunk.path);
    const at = WAV_HEADER_BYTES + Math.round((startSec - chunk.startSec) * BYTES_PER_SEC);
    expect(wav.readInt16LE(at), text).toBe(20 * Number(text.slice(5)));
    const picture = join(sessionDir('cut'), `screenshots/${String(startSec).padStart(6, '0')}.jpg`);
    expect(await readFile(picture, 'utf8')).toBe(`picture ${2 * Number(text.slice(5))}`);
  }
  const { items } = await read('cut', 'tasks.json');
  expect(items.map(({ id, sources }: { id: string; sources: string[] }) => [id, sources])).toEqual([
    ['kept', ['u8']],
    ['mine', []],
  ]);
  expect(await read('cut', 'session.json')).toMatchObject({
    startedAt: '2026-01-01T09:00:12.000Z',
    endedAt: '2026-01-01T09:00:31.000Z',
  });
});

test('a screen that stood still keeps its picture, and the cover the frame it was made from', async () => {
  await recorded('still');
  const folder = join(sessionDir('still'), 'screenshots');
  for (const name of (await readdir(folder)).sort().slice(11)) await rm(join(folder, name));
  const cover = (index: string) => ({ kind: 'frame', screenshotPath: `screenshots/${index}.jpg` });
  await updateSessionRecord('still', (session) => ({
    ...session,
    thumbnail: cover('000010') as Session['thumbnail'],
  }));
  await trimSession('still', { startSec: 12, endSec: 31 });
  expect(await readdir(folder)).toEqual(['000000.jpg']);
  expect(await readFile(join(folder, '000000.jpg'), 'utf8')).toBe('picture 10');
  expect((await read('still', 'session.json')).thumbnail).toEqual(cover('000000'));
});

test.each([
  { given: 'a damaged list of tasks', files: { 'tasks.json': '{' }, message: 'tasks.json' },
  {
    given: 'a recording that runs',
    files: {},
    message: 'being recorded',
    use: 'recording' as const,
  },
])('$given leaves all as it was', async ({ files, message, use }) => {
  await recorded('whole', files);
  const before = await contentOf('whole');
  const letGo = use && claimSession('whole', use);
  await expect(trimSession('whole', { startSec: 12, endSec: 31 })).rejects.toThrow(message);
  letGo?.();
  const after = await contentOf('whole');
  // The time line is derived, and may be there by now.
  expect(Object.keys(before).filter((path) => before[path] !== after[path])).toEqual([]);
});

test('the next start finishes a trim that was decided, and forgets one that was not', async () => {
  await recorded('late');
  await recorded('other');
  await trimSession('other', { startSec: 20, endSec: null });
  const trims = join(sessionsRoot(), '.trims');
  // As if the program had ended after it had moved the sound, and while it prepared another trim.
  await rename(sessionDir('other'), join(trims, 'late'));
  await rename(join(trims, 'late/mic'), join(trims, 'late/mic.moved'));
  await rename(join(sessionDir('late'), 'mic'), join(trims, 'early.making'));
  await rename(join(trims, 'late/mic.moved'), join(sessionDir('late'), 'mic'));
  await finishTrims();
  expect(await readdir(trims)).toEqual([]);
  expect((await read('late', 'transcript.json')).utterances[0]).toMatchObject({ text: 'said 10' });
  expect((await listChunks('late', 'mic')).length).toBe(4);
});

test('pauses take no recorded time, and keep their place', () => {
  const session = {
    startedAt: '2026-01-01T09:00:00.000Z',
    pauses: [
      { pausedAtSec: 10, resumedAtSec: 70 }, // recorded second 10
      { pausedAtSec: 90, resumedAtSec: 100 }, // 30
      { pausedAtSec: 150, resumedAtSec: 160 }, // 80
    ],
  } as Parameters<typeof trimRecord>[0];
  expect(trimRecord(session, { startSec: 20, endSec: 60 }, 40)).toMatchObject({
    startedAt: '2026-01-01T09:01:20.000Z',
    endedAt: '2026-01-01T09:02:10.000Z',
    pauses: [{ pausedAtSec: 10, resumedAtSec: 20 }],
  });
});
