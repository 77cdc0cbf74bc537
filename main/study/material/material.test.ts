import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { pdfOf } from '../../../test/lecture';
import type { ModelServer } from '../../../test/standIn/modelServer';
import { startVideoSite } from '../../../test/standIn/videoSite';
import { pushLlmConfigToWorker } from '../../ai/llmConfig';
import { startTestModel } from '../../ai/testModel';
import { getSettings, patchSettings } from '../../core/settings';
import { buildThread } from '../../core/testThread';
import { writeZipFile } from '../../core/zipWriter';
import { readArtifact } from '../../store/artifacts';
import { createFolder, readFolders } from '../../store/folders';
import { sessionDir, sessionsRoot, userDataFile } from '../../store/foundations';
import { listExtractions } from '../../store/readings';
import { importAnkiDeck } from './decks';
import { addDocumentStudyMaterial, addTextStudyMaterial, extractDocumentText } from './documents';
import { type TestDeck, writeDeckFile, zstdOfZeros } from './testFiles';
import { unzstd, writeUpTo } from './thread/unpack';
import { addYoutubeStudyMaterial } from './videos';

let model: ModelServer;
beforeAll(async () => {
  model = await startTestModel();
  await buildThread('main/study/material/thread/index.ts', 'study-material.js');
});
afterAll(() => model.stop());

const jsonOf = async (sessionId: string, name: string) =>
  JSON.parse(await readFile(join(sessionDir(sessionId), name), 'utf8'));

const cardsOf = async (sessionId: string) => (await readArtifact(sessionId, 'flashcards'))!.items;

/** The last thing that follows the cards is there. Else it would be written after the tests. */
const restFollows = (sessionId: string) =>
  expect
    .poll(() => readdir(sessionDir(sessionId)), { timeout: 30_000 })
    .toContain('open_questions.json');

/** What there is of sessions and courses. */
async function kept() {
  const { folders } = await readFolders();
  return { sessions: await readdir(sessionsRoot()).catch(() => []), folders };
}

test('a card of pages 3 to 5 names its page; the rest of the lens follows', async () => {
  const path = userDataFile('Week 3.pdf');
  const texts = Array.from({ length: 10 }, (_, index) => `The harbour of page ${index + 1}`);
  await writeFile(path, pdfOf(texts.with(3, '')));
  const { folderId, sessionId, cardCount } = await addDocumentStudyMaterial({
    courseName: ' Boats ',
    filePath: path,
    pageStart: 3.7,
    pageEnd: 5,
  });
  expect(cardCount).toBe(2);
  const { pdf, utterancePage } = await jsonOf(sessionId, 'document.json');
  const pages = (await cardsOf(sessionId)).map(({ fields, sources }) => [
    fields.front,
    utterancePage[sources![0]!],
  ]);
  expect(pages).toEqual([
    ['The harbour of page 3', 3],
    ['The harbour of page 5', 5],
  ]);
  expect(await readFile(join(sessionDir(sessionId), pdf))).toEqual(await readFile(path));
  expect(await jsonOf(sessionId, 'session.json')).toMatchObject({
    title: 'Week 3',
    space: 'study',
  });
  expect((await readFolders()).folders.find(({ id }) => id === folderId)).toMatchObject({
    name: 'Boats',
    defaultLensId: 'student',
    sessionIds: [sessionId],
  });
  expect(await listExtractions(sessionId)).toMatchObject([{ id: 'primary', lensId: 'student' }]);
  await restFollows(sessionId);
  expect(await readdir(sessionDir(sessionId))).toContain('summary.md');
});

test.each(['utf8', 'utf16le', 'latin1'] as const)('a text file in %s', async (encoding) => {
  const path = userDataFile(`${encoding}.txt`);
  await writeFile(path, `${encoding === 'latin1' ? '' : '\ufeff'}Blåbær`, encoding);
  expect(await extractDocumentText(path)).toBe('Blåbær');
});

test('long text without a blank line loses nothing', async () => {
  const sentences = Array.from(
    { length: 700 },
    (_, index) => `Sentence ${index} is about the sea.`,
  );
  const text = sentences.join(' ');
  const { sessionId } = await addTextStudyMaterial({ title: ' ', text });
  const { utterances } = await jsonOf(sessionId, 'transcript.json');
  expect(utterances.map((utterance: { text: string }) => utterance.text).join(' ')).toBe(text);
  expect((await cardsOf(sessionId)).at(-1)!.sources).toEqual([utterances.at(-1).id]);
  await restFollows(sessionId);
});

test('what can’t be read, filed or given to a model leaves nothing behind', async () => {
  const pdf = userDataFile('scan.pdf');
  await writeFile(pdf, pdfOf(['', '']));
  const notes = userDataFile('notes.MD');
  await writeFile(notes, 'Boats float');
  const dynamic = await createFolder({
    name: 'All',
    kind: 'dynamic',
    space: 'study',
    match: { allTags: ['sea'] },
  });
  const before = await kept();
  const add = (filePath: string, folderId?: string) =>
    addDocumentStudyMaterial({ filePath, folderId, courseName: 'New' });
  await expect(add(pdf)).rejects.toThrow('no-text');
  await expect(add('/notes.rtf')).rejects.toThrow('unsupported document type: .rtf');
  await expect(add(notes, dynamic.id)).rejects.toThrow('dynamic folder');
  const { llm } = await getSettings();
  await patchSettings({ llm: { provider: 'mock' } });
  await pushLlmConfigToWorker();
  await expect(add(notes)).rejects.toThrow('no-llm');
  await expect(add(pdf)).rejects.toThrow('no-llm');
  expect(await kept()).toEqual(before);
  await patchSettings({ llm });
  await pushLlmConfigToWorker();
});

const decks: TestDeck = {
  notes: {
    'Biology::Cells': [
      ['{{c1::Oslo::capital}} is in {{c2::Norway}} &#1114112;', 'extra'],
      ['<img src="a%20b.jpg"><b>What</b>?<br>&amp;lt;', 'A cell[sound:moo.mp3]', '', 'more'],
    ],
    Art: [['Q <img src=gone.png>', 'A'], ['', ''], ['{{c1::Ebb\nand {{c2::flood}}}} alternate']],
  },
  media: { 'a b.jpg': 'a picture', 'moo.mp3': 'a sound' },
};

test.each(['old', 'new'] as const)('a deck file of the %s format', async (format) => {
  const filePath = await writeDeckFile(`${format}.apkg`, decks, format);
  const { folderId, ...result } = await importAnkiDeck({ filePath, courseName: format });
  expect(result).toMatchObject({ deckCount: 2, cardCount: 4, mediaCount: 2, skippedMedia: 1 });
  const { folders } = await readFolders();
  const course = folders.find(({ id }) => id === folderId);
  const [art, biology] = course?.kind === 'manual' ? course.sessionIds : [];
  expect(result.sessionId).toBe(art);
  expect(await jsonOf(biology!, 'session.json')).toMatchObject({ title: 'Biology::Cells' });
  expect(await cardsOf(biology!)).toEqual([
    {
      id: 'a0',
      fields: {
        front: '[capital] is in […] &#1114112;',
        back: 'Oslo is in Norway &#1114112;',
        note: 'extra',
      },
      reviewed: false,
    },
    {
      id: 'a1',
      fields: {
        front: 'What?\n&lt;',
        back: 'A cell',
        note: 'more',
        frontImages: 'anki-media/0-a_20b.jpg',
        backAudio: 'anki-media/1-moo.mp3',
      },
      reviewed: false,
    },
  ]);
  const picture = join(sessionDir(biology!), 'anki-media/0-a_20b.jpg');
  expect(await readFile(picture, 'utf8')).toBe('a picture');
  expect(await cardsOf(art!)).toMatchObject([
    { fields: { front: 'Q', back: 'A' } },
    { fields: { front: '[…] alternate', back: 'Ebb\nand flood alternate' } },
  ]);
});

test('a deck file that is none, damaged or empty is refused', async () => {
  const other = userDataFile('other.apkg');
  await writeZipFile(other, [{ name: 'notes.txt', data: Buffer.from('no deck') }]);
  const damaged = userDataFile('damaged.apkg');
  await writeZipFile(damaged, [{ name: 'collection.anki21b', data: Buffer.from('no collection') }]);
  const empty = await writeDeckFile('empty.apkg', { notes: { Art: [['', ' ']] } });
  const before = await kept();
  for (const [filePath, reason] of [
    [other, 'anki-not-apkg'],
    [damaged, 'anki-new-format'],
    [empty, 'anki-empty'],
  ] as const) {
    await expect(importAnkiDeck({ filePath })).rejects.toThrow(reason);
  }
  expect(await kept()).toEqual(before);
});

test('what unpacks to more than it may is cut off on the way', async () => {
  const path = userDataFile('unpacked');
  const unpack = (bytes: number) => writeUpTo(2 ** 20, unzstd(packed(bytes)), path);
  async function* packed(bytes: number) {
    yield zstdOfZeros(bytes);
  }
  await unpack(2 ** 20);
  expect((await readFile(path)).equals(Buffer.alloc(2 ** 20))).toBe(true);
  await expect(unpack(5 * 2 ** 30)).rejects.toThrow('unpacks to more than');
});

test('captions of a video: the manual track in the user’s language', async () => {
  const site = await startVideoSite();
  await patchSettings({ languages: ['nb', 'en'] });
  const video = { videoId: 'abcdefghijk', courseName: 'Talks' };
  const { sessionId, videoTitle, cardCount } = await addYoutubeStudyMaterial(video);
  expect([videoTitle, cardCount]).toEqual(['Boats', 2]);
  const { utterances } = await jsonOf(sessionId, 'transcript.json');
  expect(utterances).toMatchObject([
    { startSec: 1, endSec: 5, text: 'nb: Hei & hå &#1114112; igjen' },
    { startSec: 60, endSec: 61.2, text: 'Slutt' },
  ]);
  expect(await jsonOf(sessionId, 'youtube.json')).toEqual({
    videoId: 'abcdefghijk',
    title: 'Boats',
    languageCode: 'nb-NO',
  });
  const { startedAt, endedAt } = await jsonOf(sessionId, 'session.json');
  expect(Date.parse(endedAt) - Date.parse(startedAt)).toBe(62_000);
  await restFollows(sessionId);

  const before = await kept();
  site.tracks = [];
  await expect(addYoutubeStudyMaterial(video)).rejects.toThrow('youtube-no-captions');
  site.stop();
  await expect(addYoutubeStudyMaterial(video)).rejects.toThrow('youtube-fetch-failed');
  expect(await kept()).toEqual(before);
});
