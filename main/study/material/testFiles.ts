import Database from 'better-sqlite3';
import { writeZipFile, type ZipEntryInput } from '../../core/zipWriter';
import { userDataFile } from '../../store/foundations';

export interface TestDeck {
  /** The fields of each note, by the name of its deck. */
  notes: Record<string, string[][]>;
  media?: Record<string, string>;
}

/** For tests: a deck file of the older or the newer format. */
export async function writeDeckFile(
  name: string,
  { notes, media = {} }: TestDeck,
  format: 'old' | 'new' = 'old',
): Promise<string> {
  const collection = collectionOf(notes, format);
  const files = Object.entries(media);
  const entries: ZipEntryInput[] =
    format === 'old'
      ? [
          { name: 'collection.anki2', data: collection },
          {
            name: 'media',
            data: Buffer.from(
              JSON.stringify(Object.fromEntries(files.map(([file], i) => [i, file]))),
            ),
          },
          ...files.map(([, text], i) => ({ name: `${i}`, data: Buffer.from(text) })),
        ]
      : [
          { name: 'collection.anki2', data: Buffer.from('for older programs') },
          { name: 'collection.anki21b', data: zstdOf(collection) },
          { name: 'media', data: zstdOf(Buffer.concat(files.map(([file]) => mediaEntry(file)))) },
          ...files.map(([, text], i) => ({ name: `${i}`, data: zstdOf(Buffer.from(text)) })),
        ];
  const path = userDataFile(name);
  await writeZipFile(path, entries);
  return path;
}

function collectionOf(notes: TestDeck['notes'], format: 'old' | 'new'): Buffer {
  const database = new Database(':memory:');
  const decks = Object.keys(notes).map((name, index) => ({ id: 1_700_000_000_000 + index, name }));
  database.exec('CREATE TABLE notes (id INTEGER PRIMARY KEY, flds TEXT)');
  database.exec('CREATE TABLE cards (id INTEGER PRIMARY KEY, nid INTEGER, did INTEGER)');
  database.exec('CREATE TABLE col (decks TEXT)');
  if (format === 'old') {
    const byId = Object.fromEntries(decks.map((deck) => [deck.id, deck]));
    database.prepare('INSERT INTO col VALUES (?)').run(JSON.stringify(byId));
  } else {
    database.exec('CREATE TABLE decks (id INTEGER PRIMARY KEY, name TEXT COLLATE nocase)');
    database.exec('CREATE UNIQUE INDEX by_name ON decks (name)');
    const add = database.prepare('INSERT INTO decks VALUES (?, ?)');
    for (const { id, name } of decks) add.run(id, name.replaceAll('::', '\x1f'));
  }
  const addNote = database.prepare('INSERT INTO notes (flds) VALUES (?)');
  const addCard = database.prepare('INSERT INTO cards (nid, did) VALUES (?, ?)');
  database.transaction(() => {
    for (const { id, name } of decks) {
      for (const fields of notes[name]!) {
        const { lastInsertRowid } = addNote.run(fields.join('\x1f'));
        addCard.run(lastInsertRowid, id);
      }
    }
  })();
  if (format === 'new') {
    // Real ones sort names in an order that only the program knows which made them.
    database.unsafeMode();
    database.pragma('writable_schema = ON');
    database.exec("UPDATE sqlite_master SET sql = replace(sql, 'nocase', 'unicase')");
  }
  const bytes = database.serialize();
  database.close();
  return bytes;
}

function mediaEntry(file: string): Buffer {
  const name = Buffer.from(file);
  return Buffer.concat([Buffer.from([0x0a, name.length + 2, 0x0a, name.length]), name]);
}

const ZSTD_MAGIC = [0x28, 0xb5, 0x2f, 0xfd];
const BLOCK = 128 * 1024;

/** Blocks that stand there as they are, which is the simplest form of zstd. */
function zstdOf(bytes: Buffer): Buffer {
  const parts: Uint8Array[] = [Buffer.from([...ZSTD_MAGIC, 0, 0x58])];
  for (let at = 0; at < bytes.length || at === 0; at += BLOCK) {
    const block = bytes.subarray(at, at + BLOCK);
    parts.push(blockHeader(block.length, 0, at + BLOCK >= bytes.length), block);
  }
  return Buffer.concat(parts);
}

/** Some hundred kilobytes that unpack to so many zeros. */
export function zstdOfZeros(bytes: number): Buffer {
  const blocks = Math.ceil(bytes / BLOCK);
  const block = Buffer.concat([blockHeader(BLOCK, 1, false), Buffer.alloc(1)]);
  return Buffer.concat([
    Buffer.from([...ZSTD_MAGIC, 0, 0x58]),
    ...Array.from({ length: blocks }, () => block),
    blockHeader(0, 0, true),
  ]);
}

function blockHeader(size: number, type: 0 | 1, isLast: boolean): Buffer {
  const header = Buffer.alloc(3);
  header.writeUIntLE((size << 3) | (type << 1) | (isLast ? 1 : 0), 0, 3);
  return header;
}
