import { z } from 'zod';
import { Dictionary, DictionaryEntry } from '../dictionary';
import { Id } from '../session';
import { PlaybackHint, TranscriptProgress } from '../sessionFiles';
import { LanguageCode } from '../settings';
import { Count, Done, Empty, OfSession } from './common';

/** What the windows see of `transcript.json`. */
export const TranscriptWire = z.object({
  language: z.string().optional(),
  speakers: z.array(z.object({ id: z.string(), label: z.string().optional() })),
  utterances: z.array(
    z.object({
      id: z.string(),
      speakerId: z.string(),
      startSec: z.number(),
      endSec: z.number(),
      text: z.string(),
    }),
  ),
  // Only there while a run isn't finished: the next run goes on from it.
  progress: TranscriptProgress.optional(),
  playbackHint: PlaybackHint.optional(),
});
export type TranscriptWire = z.infer<typeof TranscriptWire>;

const Term = z.string().min(1).max(128);

const Aliases = z.array(Term).max(64);

const ChangedEntry = z.object({ entry: DictionaryEntry });

export const transcription = {
  'transcription:run': {
    input: z.object({
      sessionId: Id,
      language: LanguageCode.optional(),
      source: z.enum(['mic', 'system', 'both']).optional(),
      // Forgets what an unfinished run has done so far.
      restart: z.boolean().optional(),
    }),
    output: z.object({
      utterances: Count,
      language: z.string(),
      durationMs: z.number().nonnegative(),
    }),
  },
  'transcription:cancel': { input: OfSession, output: z.object({ cancelled: z.boolean() }) },
  'transcription:get': {
    input: OfSession,
    output: z.object({ transcript: TranscriptWire.nullable() }),
  },
  'transcript:updateUtterance': {
    input: z.object({ sessionId: Id, utteranceId: Id, text: z.string().max(8192) }),
    output: Done,
  },

  'dictionary:list': { input: Empty, output: Dictionary },
  'dictionary:add': {
    input: z.object({
      term: Term,
      aliases: Aliases.optional(),
      note: z.string().max(512).optional(),
    }),
    output: ChangedEntry,
  },
  'dictionary:update': {
    input: z.object({
      id: Id,
      term: Term.optional(),
      aliases: Aliases.optional(),
      note: z.string().max(512).nullish(),
    }),
    output: ChangedEntry,
  },
  'dictionary:remove': { input: z.object({ id: Id }), output: Done },
  'dictionary:addAlias': { input: z.object({ term: Term, alias: Term }), output: ChangedEntry },
  'dictionary:applyToSession': {
    input: OfSession,
    output: z.object({
      replaced: Count,
      utterancesChanged: Count,
      byTerm: z.array(z.object({ term: z.string(), count: Count })),
    }),
  },
  'dictionary:suggestCorrections': {
    input: OfSession,
    output: z.object({
      suggestions: z.array(
        z.object({
          utteranceId: z.string(),
          before: z.string(),
          after: z.string(),
          term: z.string(),
        }),
      ),
    }),
  },
};
