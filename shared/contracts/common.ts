import { z } from 'zod';
import { Id } from '../session';

/** A request or an answer without fields: any key in it is a mistake. */
export const Empty = z.strictObject({});

export const Done = z.object({ ok: z.literal(true) });

export const OfSession = z.object({ sessionId: Id });

export const Count = z.int().nonnegative();

/** A position along one side of a picture or a screen, from its left or top edge. */
export const Fraction = z.number().min(0).max(1);

export const FilePath = z.string().min(1).max(4096);

export const OutputLanguage = z.string().max(16);

/**
 * A whole buffer, not a view into one. It is known by its tag, because a page and its bridge each
 * have an `ArrayBuffer` of their own.
 */
export const Bytes = z.custom<ArrayBuffer>(
  (value) => Object.prototype.toString.call(value) === '[object ArrayBuffer]',
  'expected a byte buffer',
);

/** Which language model answered, and how long it took. */
export const Generation = z.object({
  providerName: z.string(),
  modelUsed: z.string(),
  durationMs: z.number().nonnegative(),
});
export type Generation = z.infer<typeof Generation>;
