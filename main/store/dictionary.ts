import { randomUUID } from 'node:crypto';
import { Dictionary, type DictionaryEntry, defaultDictionary } from '../../shared/dictionary';
import { changeJson, readJson, userDataFile } from './foundations';

// The user's terms, and how speech recognition mishears them.

export async function getDictionary(): Promise<Dictionary> {
  const read = await readJson(dictionaryPath(), Dictionary);
  return read.state === 'ok' ? read.value : defaultDictionary();
}

/** An entry that already has the term takes in the aliases and the note. */
export async function addEntry(input: {
  term: string;
  aliases?: string[];
  note?: string;
}): Promise<DictionaryEntry> {
  const term = input.term.trim();
  if (!term) throw new Error('term cannot be empty');
  const { aliases = [], note } = input;
  const now = Date.now();
  return changeEntries((entries) => {
    const known = entries.find((entry) => keyOf(entry.term) === keyOf(term));
    const entry: DictionaryEntry = known
      ? {
          ...known,
          aliases: cleanAliases(known.term, [...known.aliases, ...aliases]),
          note: note === undefined ? known.note : noteOf(note),
          updatedAt: now,
        }
      : {
          id: randomUUID(),
          term,
          aliases: cleanAliases(term, aliases),
          note: noteOf(note),
          createdAt: now,
          updatedAt: now,
        };
    const changed = known
      ? entries.map((one) => (one === known ? entry : one))
      : [...entries, entry];
    return { entries: changed, id: entry.id };
  });
}

export function addAlias(term: string, alias: string): Promise<DictionaryEntry> {
  return addEntry({ term, aliases: [alias] });
}

/** An absent or blank term and an absent list or note stay; a null or blank note is removed. */
export function updateEntry(
  id: string,
  patch: { term?: string; aliases?: string[]; note?: string | null },
): Promise<DictionaryEntry> {
  return changeEntries((entries) => {
    const known = entries.find((entry) => entry.id === id);
    if (!known) throw new Error(`dictionary entry ${id} not found`);
    const term = patch.term?.trim() || known.term;
    const entry: DictionaryEntry = {
      ...known,
      term,
      aliases: cleanAliases(term, patch.aliases ?? known.aliases),
      note: patch.note === undefined ? known.note : noteOf(patch.note),
      updatedAt: Date.now(),
    };
    return { entries: entries.map((one) => (one === known ? entry : one)), id };
  });
}

export async function removeEntry(id: string): Promise<void> {
  await changeJson(dictionaryPath(), Dictionary, defaultDictionary, (dictionary) => ({
    ...dictionary,
    entries: dictionary.entries.filter((entry) => entry.id !== id),
  }));
}

/** One line of a prompt for each entry. */
export function glossaryLines({ entries }: Dictionary): string[] {
  return entries.map(({ term, aliases, note }) => {
    const misheard = aliases.length > 0 ? ` (often misheard as: ${aliases.join(', ')})` : '';
    return `- ${term}${misheard}${note ? ` — ${note}` : ''}`;
  });
}

/** What the speech recogniser is told to expect: the terms changed last, as many as it takes in. */
export function promptHintTerms({ entries }: Dictionary, maxChars = 800): string {
  let hint = '';
  for (const { term } of entries.toSorted((a, b) => b.updatedAt - a.updatedAt)) {
    const longer = hint ? `${hint}, ${term}` : term;
    if (longer.length > maxChars) break;
    hint = longer;
  }
  return hint;
}

async function changeEntries(
  change: (entries: DictionaryEntry[]) => { entries: DictionaryEntry[]; id: string },
): Promise<DictionaryEntry> {
  let changedId = '';
  const { entries } = await changeJson(
    dictionaryPath(),
    Dictionary,
    defaultDictionary,
    (dictionary) => {
      const changed = change(dictionary.entries);
      changedId = changed.id;
      return { ...dictionary, entries: changed.entries };
    },
  );
  return entries.find((entry) => entry.id === changedId)!;
}

/** Without the term itself and without repeats, whatever their letter case; the first spelling stays. */
function cleanAliases(term: string, aliases: string[]): string[] {
  const seen = new Set([keyOf(term)]);
  return aliases
    .map((alias) => alias.trim())
    .filter((alias) => alias && !seen.has(keyOf(alias)) && seen.add(keyOf(alias)));
}

function keyOf(term: string): string {
  return term.trim().toLowerCase();
}

function noteOf(note: string | null | undefined): string | undefined {
  return note?.trim() || undefined;
}

function dictionaryPath(): string {
  return userDataFile('dictionary.json');
}
