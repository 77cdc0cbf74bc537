import { z } from 'zod';

export const DICTIONARY_VERSION = 1;

/** A term as it is written, with the misheard forms that transcripts are corrected from. */
export const DictionaryEntry = z.object({
  id: z.string().min(1).max(64),
  term: z.string().min(1).max(128),
  aliases: z.array(z.string().min(1).max(128)).default([]),
  note: z.string().max(512).optional(),
  // Milliseconds since the Unix epoch.
  createdAt: z.int(),
  updatedAt: z.int(),
});
export type DictionaryEntry = z.infer<typeof DictionaryEntry>;

/** `dictionary.json` */
export const Dictionary = z.object({
  version: z.literal(DICTIONARY_VERSION),
  entries: z.array(DictionaryEntry).default([]),
});
export type Dictionary = z.infer<typeof Dictionary>;

export function defaultDictionary(): Dictionary {
  return { version: DICTIONARY_VERSION, entries: [] };
}
