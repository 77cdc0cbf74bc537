import { z } from 'zod';
import { PRODUCT_MODES, SPACES } from './choices';

/** The version of `session.json` and of the files beside it. */
export const SCHEMA_VERSION = 1;

export const Version = z.literal(SCHEMA_VERSION);

export const Id = z.string().min(1).max(64);
export type Id = z.infer<typeof Id>;

/** A date and time with its zone: "2026-01-01T09:00:00.000Z". */
export const Iso = z.iso.datetime({ offset: true });
export type Iso = z.infer<typeof Iso>;

export const Confidence = z.number().min(0).max(1);
export type Confidence = z.infer<typeof Confidence>;

/** A position or a duration on the session's time axis. */
export const FloatSeconds = z.number().nonnegative();
export type FloatSeconds = z.infer<typeof FloatSeconds>;

export const Space = z.enum(SPACES);
export type Space = z.infer<typeof Space>;

/** The spaces that the user chose to work in. */
export const ProductMode = z.enum(PRODUCT_MODES);
export type ProductMode = z.infer<typeof ProductMode>;

export const SessionStatus = z.enum(['recording', 'paused', 'processing', 'ready', 'error']);
export type SessionStatus = z.infer<typeof SessionStatus>;

/** The sound of an "imported" session lies under `mic/`, so that it is processed like any other. */
export const SessionSource = z.enum(['mic', 'system-audio', 'screenshots', 'video', 'imported']);
export type SessionSource = z.infer<typeof SessionSource>;

/** The cover picture, whatever it was made from. */
export const SESSION_THUMBNAIL_FILE = 'thumbnail.jpg';

/** How the cover was made, so that its editor opens again in the same mode. */
export const SessionThumbnail = z.discriminatedUnion('kind', [
  // Relative to the session's folder: "screenshots/000042.jpg".
  z.object({ kind: z.literal('frame'), screenshotPath: z.string().min(1).max(512) }),
  z.object({
    kind: z.literal('generated'),
    backgroundColor: z.string().regex(/^#[0-9A-Fa-f]{6}$/),
  }),
  z.object({ kind: z.literal('upload') }),
]);
export type SessionThumbnail = z.infer<typeof SessionThumbnail>;

/** Wall-clock seconds from the start of the recording, earlier pauses included. */
const Pause = z.object({
  pausedAtSec: FloatSeconds,
  resumedAtSec: FloatSeconds.optional(),
});

/** What the pictures were taken from, so that an ended recording can go on with the same. */
const Capture = z.object({
  sourceKind: z.enum(['desktop', 'camera']),
  sourcePinned: z.boolean().optional(),
  // Only good while the program runs: after a restart the id may name nothing, or something else.
  sourceId: z.string().nullish(),
  cameraDeviceId: z.string().nullish(),
  maxWidth: z.int().positive().optional(),
  // Fractions of the source's width and height.
  crop: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }).nullish(),
  // A capture quality; one that nobody knows any more counts as "detailed".
  quality: z.string().optional(),
});

/** `session.json`, at the top of each session's folder, which is named after `id`. */
export const Session = z.object({
  schemaVersion: Version,
  id: Id,
  title: z.string().min(1).max(512),
  startedAt: Iso,
  endedAt: Iso.optional(),
  status: SessionStatus,
  sources: z.array(SessionSource),
  // "orbelo@<version>"
  producedBy: z.string().min(1),
  // The language expected to be spoken; "auto" lets the recogniser find out.
  language: z.string().optional(),
  tags: z.array(z.string().min(1).max(64)).optional(),
  pauses: z.array(Pause).optional(),
  favorite: z.boolean().optional(),
  // Turns a screenshot's number into a time; 1 when absent.
  screenshotIntervalSec: z.number().positive().max(60).optional(),
  // The system's sound includes Orbelo's own, for a lecture played inside Orbelo.
  appAudio: z.boolean().optional(),
  capture: Capture.optional(),
  thumbnail: SessionThumbnail.optional(),
  // The user took no part in it, and isn't added to its people.
  ownerExcluded: z.boolean().optional(),
  // Waits here for the user when it must not replace a title that somebody chose.
  suggestedTitle: z.string().max(512).optional(),
  space: Space.default('business'),
});
export type Session = z.infer<typeof Session>;
