import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { platform } from '../../../platform';
import { buildThread } from '../../core/testThread';
import { writeZipFile } from '../../core/zipWriter';
import { search } from '../../search/search';
import {
  addSessionToFolder,
  createFolder,
  readFolders,
  removeSessionFromFolder,
} from '../../store/folders';
import { sessionDir, sessionsRoot, userDataFile } from '../../store/foundations';
import { listExtractions } from '../../store/readings';
import { document, mention, writeSession } from '../../store/testSessions';
import { artifact } from '../testArtifacts';
import { exportLesson } from './exportLesson';
import { importLesson } from './importLesson';
import { isAllowedLessonPath, type LessonManifest } from './package';

beforeAll(() => buildThread('main/search/thread/index.ts', 'search-index.js'));

const SOURCE = '20260101T090000-a1b2c3';
const PICTURE = Buffer.from([0xff, 0xd8, 0xff, 0xe0]);

/** A lecture in the course "Boats" with all that a session's folder can hold. */
async function writeLecture(): Promise<void> {
  const { id } = await createFolder({ name: 'Boats', kind: 'manual', space: 'study' });
  const card = { front: 'What floats?', back: 'Boats', note: 'ask Ida' };
  const reading = { createdAt: '2026-01-01T09:00:00.000Z', updatedAt: '2026-01-01T09:00:00.000Z' };
  await writeSession(
    SOURCE,
    { title: 'Week 1: Boats', space: 'study', language: 'en', favorite: true },
    {
      'transcript.json': document(SOURCE, {
        speakers: [{ id: 's' }],
        utterances: [{ id: 'u1', speakerId: 's', startSec: 0, endSec: 2, text: 'Boats float.' }],
      }),
      'summary.md': '# Boats',
      'flashcards.json': artifact(SOURCE, 'flashcards', [card, { front: 'And?', back: 'Logs' }]),
      'mentions.json': document(SOURCE, {
        items: [mention('m0', 'person', 'Ida', { personId: 'p0' })],
      }),
      'extractions.json': {
        schemaVersion: 1,
        extractions: [
          { id: 'primary', lensId: 'student', ...reading },
          { id: 'own-1', lensId: 'sailors_only', ...reading },
        ],
      },
      'extractions/own-1/summary.md': 'Ahoy',
      'extractions/own-1/timings.json': {},
      'document.json': { pdf: 'source.pdf', pageCount: 1, utterancePage: { u1: 1 } },
      'anki-media/boat.jpg': '',
      // Nobody else's business.
      'review-state.json': {},
      'quiz-attempts.json': {},
      'timings.json': {},
      'notes.md': 'private',
      'summary.nb.md': '# Båter',
      'tasks.nb.json': {},
      'mic/chunk-000.wav': 'sound',
      'screenshots/000001.jpg': 'picture',
      '.cache/mic.wav': 'sound',
    },
  );
  await writeFile(join(sessionDir(SOURCE), 'anki-media/boat.jpg'), PICTURE);
  await addSessionToFolder(id, SOURCE);
}

const FILES = [
  'anki-media/boat.jpg',
  'document.json',
  'extractions.json',
  'extractions/own-1/summary.md',
  'flashcards.json',
  'mentions.json',
  'session.json',
  'summary.md',
  'transcript.json',
];

test('a package opens with a common program, and holds nothing private', async () => {
  await writeLecture();
  const path = userDataFile('boats.brivana');
  const { fileCount } = await exportLesson(SOURCE, path);
  expect(fileCount).toBe(FILES.length);
  const folder = userDataFile('unzipped');
  execFileSync('unzip', ['-q', path, '-d', folder]);
  const manifest: LessonManifest = JSON.parse(
    await readFile(join(folder, 'manifest.json'), 'utf8'),
  );
  expect(manifest).toMatchObject({
    title: 'Week 1: Boats',
    courseName: 'Boats',
    includes: { audio: false, pdf: false },
  });
  expect(manifest.files.map((file) => file.path)).toEqual(FILES.map((name) => `lesson/${name}`));
  for (const { path, bytes, sha256 } of manifest.files) {
    const data = await readFile(join(folder, path));
    expect([data.length, createHash('sha256').update(data).digest('hex')]).toEqual([bytes, sha256]);
    expect(data.toString()).not.toContain('ask Ida');
  }
});

test('another user gets the lesson once, in a course of its name', async () => {
  const path = userDataFile('boats.brivana');
  // From here on this is somebody else's computer.
  await rm(sessionDir(SOURCE), { recursive: true });
  await removeSessionFromFolder((await readFolders()).folders[0]!.id, SOURCE);

  const imported = await importLesson(path);
  const { sessionId, folderId } = imported;
  expect(imported).toMatchObject({ title: 'Week 1: Boats', cardCount: 2 });
  expect((await readFolders()).folders).toMatchObject([{ id: folderId, sessionIds: [sessionId] }]);
  const jsonOf = async (name: string) =>
    JSON.parse(await readFile(join(sessionDir(sessionId), name), 'utf8'));
  expect(await jsonOf('session.json')).toEqual({
    schemaVersion: 1,
    id: sessionId,
    title: 'Week 1: Boats',
    startedAt: '2026-01-01T09:00:00.000Z',
    status: 'ready',
    sources: ['imported'],
    producedBy: 'orbelo@1.0.0',
    space: 'study',
    language: 'en',
  });
  expect(await jsonOf('transcript.json')).toMatchObject({ sessionId });
  // "p0" is somebody else here.
  expect((await jsonOf('mentions.json')).items).toEqual([mention('m0', 'person', 'Ida')]);
  expect(await listExtractions(sessionId)).toMatchObject([
    { lensId: 'student' },
    { id: 'own-1', lensId: 'student' },
  ]);
  expect(await readFile(join(sessionDir(sessionId), 'anki-media/boat.jpg'))).toEqual(PICTURE);
  expect((await search('float', { space: 'study' })).map((hit) => hit.sessionId)).toEqual([
    sessionId,
  ]);

  expect(await importLesson(path)).toEqual({ ...imported, duplicateOf: sessionId });
  const further = await importLesson(path, { force: true, courseName: 'Boats' });
  expect([further.sessionId, further.folderId]).not.toContain(sessionId);
  expect((await readFolders()).folders).toHaveLength(2);
  await expect(importLesson(path, { force: true, folderId: 'gone' })).rejects.toThrow('not found');
  expect(await readdir(sessionsRoot())).toHaveLength(2);
});

test.each<[string, (bytes: string, pack: Repack) => string | Promise<string>, string]>([
  [
    'a changed picture',
    (bytes) => bytes.replace('\xff\xd8\xff\xe0', '\xff\xd8\xff\xe1'),
    'bad_hash',
  ],
  ['a damaged text', flipAt('lesson/transcript.json'), 'bad_hash'],
  [
    'a further file',
    (_, pack) => pack({ 'lesson/virus.json': '{}' }),
    'bad_manifest: entry not in',
  ],
  [
    'a way out',
    async (_, pack) => (await pack({ 'xx/x': '' })).replaceAll('xx/x', '../x'),
    'unsafe_path: ../x',
  ],
  [
    'a newer version',
    (_, pack) => pack({}, { version: 2, files: 'all' }),
    'unsupported_version: 2',
  ],
  ['another program', (_, pack) => pack({}, { format: 'zip' }), 'not_a_lesson'],
  [
    'a listed way out',
    (_, pack) => pack({}, { files: [{ path: 'lesson/../x', bytes: 0, sha256: 'a'.repeat(64) }] }),
    'unsafe_path',
  ],
  ['no archive', () => 'lesson', 'not_a_lesson'],
])('a package with %s is refused and leaves nothing', async (_, spoil, reason) => {
  const before = await readdir(sessionsRoot());
  const good = await readFile(userDataFile('boats.brivana'), 'latin1');
  const path = userDataFile('spoilt.brivana');
  const spoilt = await spoil(good, repack);
  expect(spoilt).not.toBe(good);
  await writeFile(path, spoilt, 'latin1');
  await expect(importLesson(path, { force: true })).rejects.toThrow(reason);
  expect(await readdir(sessionsRoot())).toEqual(before);
  expect(await readdir(platform.app.tempPath())).toEqual([]);
});

test('what would take all the memory is refused, though it packs into little', async () => {
  const before = await readdir(sessionsRoot());
  const folder = userDataFile('unzipped');
  await writeFile(join(folder, 'lesson/tasks.json'), `[${'[],'.repeat(1_000_000)}1]`);
  await expect(importLesson(folder, { force: true })).rejects.toThrow('too many values');
  expect(await readdir(sessionsRoot())).toEqual(before);
});

/** The good package with further files, and another manifest. */
async function repack(further: Record<string, string>, changes: object = {}): Promise<string> {
  const folder = userDataFile('unzipped');
  const manifest = JSON.parse(await readFile(join(folder, 'manifest.json'), 'utf8'));
  const entries = await Promise.all(
    FILES.map(async (name) => ({
      name: `lesson/${name}`,
      data: await readFile(join(folder, 'lesson', name)),
    })),
  );
  const path = userDataFile('repacked.brivana');
  await writeZipFile(path, [
    ...entries,
    ...Object.entries(further).map(([name, text]) => ({ name, data: Buffer.from(text) })),
    { name: 'manifest.json', data: Buffer.from(JSON.stringify({ ...manifest, ...changes })) },
  ]);
  return readFile(path, 'latin1');
}
type Repack = typeof repack;

/** Changes a byte within the packed file. */
function flipAt(name: string): (bytes: string) => string {
  return (bytes) => {
    const at = bytes.indexOf(name) + name.length + 40;
    return bytes.slice(0, at) + String.fromCharCode(bytes.charCodeAt(at) ^ 1) + bytes.slice(at + 1);
  };
}

test('only what a lesson is made of may travel', () => {
  const allowed = ['key_concepts.json', 'extractions/a-1/summary.md', 'anki-media/a b.jpg'];
  const refused = [
    ...['Tasks.json', 'tasks.nb.json', 'origin.json', '/session.json', '.hidden.json', 'notes.md'],
    ...[
      'anki-media/.x',
      'anki-media/a/b',
      'extractions/x/timings.json',
      'extractions/../summary.md',
    ],
    ...['extractions/summary.md', 'mic/a.json', 'extractions/x/source.pdf', ''],
  ];
  expect([...allowed, ...refused].filter(isAllowedLessonPath)).toEqual(allowed.slice(0, 2));
});
