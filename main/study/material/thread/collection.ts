import Database from 'better-sqlite3';
import { type DeckCard, mediaNames, noteToCard } from './noteCards';

export interface Deck {
  name: string;
  cards: DeckCard[];
}

const FIELD_SEPARATOR = '\x1f';
/** For notes whose deck has no name that can be found. */
const UNNAMED_DECK = 'Imported';

/** The decks of a collection, by name; a note lies in the deck of its first card. */
export function readDecks(databasePath: string): Deck[] {
  const database = new Database(databasePath, { readonly: true });
  try {
    const rows = <R extends unknown[]>(sql: string) =>
      database.prepare(sql).raw().safeIntegers().iterate() as IterableIterator<R>;

    const nameOfDeck = readDeckNames(database);
    const deckOfNote = new Map<bigint, bigint>();
    for (const [note, deck] of rows<[bigint, bigint]>('SELECT nid, did FROM cards')) {
      if (!deckOfNote.has(note)) deckOfNote.set(note, deck);
    }

    const decks = new Map<string, DeckCard[]>();
    for (const [note, fields] of rows<[bigint, unknown]>('SELECT id, flds FROM notes')) {
      const card = noteToCard(String(fields).split(FIELD_SEPARATOR));
      if (!card.front && !card.back && mediaNames(card).length === 0) continue;
      const name = nameOfDeck.get(String(deckOfNote.get(note))) || UNNAMED_DECK;
      const cards = decks.get(name);
      if (cards) cards.push(card);
      else decks.set(name, [card]);
    }
    return [...decks]
      .map(([name, cards]) => ({ name, cards }))
      .sort((a, b) => a.name.localeCompare(b.name));
  } finally {
    database.close();
  }
}

/** By deck id. Newer collections have a table of decks, older ones a JSON object. */
function readDeckNames(database: Database.Database): Map<string, string> {
  try {
    // The index over the names is sorted in a way of its own, which SQLite here doesn't know.
    const rows = database
      .prepare<[], [bigint, string]>('SELECT id, name FROM decks NOT INDEXED')
      .raw()
      .safeIntegers()
      .all();
    if (rows.length > 0) {
      return new Map(
        rows.map(([id, name]) => [String(id), name.replaceAll(FIELD_SEPARATOR, '::')]),
      );
    }
  } catch {
    // An older one.
  }
  try {
    const json = database.prepare<[], string>('SELECT decks FROM col LIMIT 1').pluck().get();
    const decks: Record<string, { name?: string }> = JSON.parse(json ?? '{}');
    return new Map(Object.entries(decks).map(([id, { name }]) => [id, name ?? 'Deck']));
  } catch {
    return new Map();
  }
}
