import { createReadStream } from 'node:fs';
import { copyFile, link, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, failure } from '../../../../shared/failures';
import { messageOf } from '../../../../shared/messageOf';
import { zipEntries } from '../../../core/zipReader';
import { type Deck, readDecks } from './collection';
import { jsonMediaList, type MediaList, protobufMediaList } from './mediaList';
import { type MediaRefs, mediaNames } from './noteCards';
import { readUpTo, TooLarge, unzstd, writeUpTo } from './unpack';

// A deck file is a zip archive: a SQLite database of notes, a list of media, and the media under
// numbers. In the newer format each of them is packed once more.

const NEW_COLLECTION = 'collection.anki21b';
/** The better one first. */
const OLD_COLLECTIONS = ['collection.anki21', 'collection.anki2'];
const MEDIA_LIST = 'media';
const MEDIA_FOLDER = 'anki-media';

const MOST_BYTES = 1024 ** 3;
const MOST_LIST_BYTES = 64 * 1024 ** 2;

interface Media {
  /** Its name in the archive. */
  entry: string;
  /** Where the file lies in a session's folder. */
  sessionPath: string;
  unpackedPath: string;
}

/** The deck file of this thread, from `readDeckFile` on. */
let decks: Deck[] = [];
/** By the name that cards use. */
let media = new Map<string, Media>();

/** Unpacks into the folder, which stays until the last `writeDeck`. */
export async function readDeckFile(path: string, folder: string) {
  const { mediaList, isNew } = await readCollection(path, folder);
  if (decks.length === 0) throw failure('anki-empty');
  const missing = planMedia(mediaList, folder);
  const lost = await unpackMedia(path, isNew);
  return {
    decks: decks.map(({ name, cards }) => ({ name, cardCount: cards.length })),
    mediaCount: new Set([...media.values()].map(({ sessionPath }) => sessionPath)).size,
    skippedMedia: missing + lost,
  };
}

/** Writes `flashcards.json`, and the media that its cards show, into a session's folder. */
export async function writeDeck(place: number, folder: string, artifact: object): Promise<void> {
  const { cards } = decks[place]!;
  const files = new Set(cards.flatMap(mediaNames).flatMap((name) => media.get(name) ?? []));
  if (files.size > 0) await mkdir(join(folder, MEDIA_FOLDER));
  for (const { sessionPath, unpackedPath } of files) {
    const path = join(folder, sessionPath);
    await link(unpackedPath, path).catch(() => copyFile(unpackedPath, path));
  }
  const items = cards.map(({ front, back, note, frontMedia, backMedia }, index) => ({
    id: `a${index}`,
    fields: {
      front,
      back,
      ...(note && { note }),
      ...mediaFields('front', frontMedia),
      ...mediaFields('back', backMedia),
    },
    reviewed: false,
  }));
  const text = JSON.stringify({ ...artifact, items }, null, 2);
  await writeFile(join(folder, 'flashcards.json'), text, { flush: true });
}

function mediaFields(face: 'front' | 'back', refs: MediaRefs): Record<string, string> {
  const paths = (names: string[]) =>
    names.flatMap((name) => media.get(name)?.sessionPath ?? []).join('\n');
  const fields = { [`${face}Images`]: paths(refs.images), [`${face}Audio`]: paths(refs.audio) };
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value));
}

// ---- The notes and the list of media

async function readCollection(path: string, folder: string) {
  try {
    const { collectionPath, ...rest } = await unpackCollection(path, folder);
    decks = readDecks(collectionPath);
    return rest;
  } catch (error) {
    if (codeOf(error) || error instanceof TooLarge) throw error;
    throw failure('anki-not-apkg', messageOf(error));
  }
}

async function unpackCollection(path: string, folder: string) {
  const at = (name: string) => join(folder, name);
  const wanted = [NEW_COLLECTION, ...OLD_COLLECTIONS, MEDIA_LIST];
  const found = new Set<string>();
  for await (const { name, open } of zipEntries(path)) {
    if (!wanted.includes(name)) continue;
    await writeUpTo(MOST_BYTES, await open(), at(name));
    found.add(name);
  }
  if (found.has(NEW_COLLECTION)) return unpackNewer(at, found.has(MEDIA_LIST));
  const collection = OLD_COLLECTIONS.find((name) => found.has(name));
  if (!collection) throw failure('anki-not-apkg');
  const list = found.has(MEDIA_LIST) ? await readUpTo(MOST_LIST_BYTES, at(MEDIA_LIST)) : null;
  return {
    collectionPath: at(collection),
    mediaList: list ? jsonMediaList(list) : new Map(),
    isNew: false,
  };
}

async function unpackNewer(at: (name: string) => string, hasMedia: boolean) {
  const unpacked = (name: string) => `${at(name)}.unpacked`;
  try {
    const collectionPath = unpacked(NEW_COLLECTION);
    await writeUpTo(MOST_BYTES, unzstd(createReadStream(at(NEW_COLLECTION))), collectionPath);
    if (!hasMedia) return { collectionPath, mediaList: new Map(), isNew: true };
    const listPath = unpacked(MEDIA_LIST);
    await writeUpTo(MOST_LIST_BYTES, unzstd(createReadStream(at(MEDIA_LIST))), listPath);
    const mediaList = protobufMediaList(await readFile(listPath));
    return { collectionPath, mediaList, isNew: true };
  } catch (error) {
    if (codeOf(error) || error instanceof TooLarge) throw error;
    throw failure('anki-new-format', messageOf(error));
  }
}

// ---- Media

/** Finds a place for every file that a card shows. Answers how many the archive lacks. */
function planMedia(list: MediaList, folder: string): number {
  const entryOf = new Map([...list].map(([entry, file]) => [file, entry]));
  const planned = new Map<string, Media>();
  const names = new Set(decks.flatMap(({ cards }) => cards.flatMap(mediaNames)));
  media = new Map();
  for (const name of names) {
    const entry = entryOf.get(name) ?? entryOf.get(percentDecoded(name));
    // Entries are numbers; one with a slash could lead out of the folder.
    if (entry === undefined || /[\\/]/.test(entry)) continue;
    const safeName = safeMediaName(entry, name);
    const place = planned.get(entry) ?? {
      entry,
      sessionPath: `${MEDIA_FOLDER}/${safeName}`,
      unpackedPath: join(folder, `unpacked-${safeName}`),
    };
    planned.set(entry, place);
    media.set(name, place);
  }
  return names.size - media.size;
}

/** "My Picture (1).png" in the entry "12" is "12-My_Picture_1_.png". */
export function safeMediaName(entry: string, name: string): string {
  const [file] = name.split(/[\\/]/).slice(-1);
  const cleaned = file!
    .replace(/[^\w.-]+/g, '_')
    .replace(/^\.+/, '')
    .slice(0, 80);
  return `${entry}-${cleaned || 'media'}`;
}

function percentDecoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** Answers how many names have lost their file: one that is damaged is left out. */
async function unpackMedia(path: string, isNew: boolean): Promise<number> {
  const planned = new Map([...media.values()].map((place) => [place.entry, place]));
  const written = new Set<string>();
  if (planned.size === 0) return 0;
  for await (const { name, open } of zipEntries(path)) {
    const place = planned.get(name);
    if (!place) continue;
    try {
      const content = await open();
      await writeUpTo(MOST_BYTES, isNew ? unzstd(content) : content, place.unpackedPath);
      written.add(name);
    } catch (error) {
      if (codeOf(error)) throw error; // the disk is full
    }
  }
  const lost = [...media].filter(([, { entry }]) => !written.has(entry));
  for (const [name] of lost) media.delete(name);
  return lost.length;
}
