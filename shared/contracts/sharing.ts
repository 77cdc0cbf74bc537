import { z } from 'zod';
import { LeagueRanking, ShareIncomingMeta, SocialState } from '../records';
import { Id } from '../session';
import { Count, Done, Empty, FilePath, OfSession } from './common';

/** Where an imported lesson goes. A lesson that is there already is imported again only by `force`. */
const ImportTarget = z.object({
  folderId: z.string().max(64).optional(),
  courseName: z.string().optional(),
  force: z.boolean().optional(),
});

export const LessonImportResult = z.object({
  sessionId: z.string(),
  // Empty when a lesson that was there already is in no folder.
  folderId: z.string(),
  title: z.string(),
  cardCount: Count,
  // The session that was there already; nothing was imported.
  duplicateOf: z.string().optional(),
});
export type LessonImportResult = z.infer<typeof LessonImportResult>;

export const ShareSummary = z.object({
  shareId: z.string(),
  title: z.string(),
  createdAt: z.string(),
  expiresAt: z.string(),
  bytes: z.number(),
  recipients: z.array(
    z.object({
      email: z.string(),
      sentAt: z.string().nullable(),
      openedAt: z.string().nullable(),
      error: z.string().nullable(),
    }),
  ),
  downloads: z.number(),
  revoked: z.boolean(),
  expired: z.boolean(),
});
export type ShareSummary = z.infer<typeof ShareSummary>;

/** A short code, such as "network". */
const Refused = z.object({ ok: z.literal(false), error: z.string() });

const RankingOrRefused = z.discriminatedUnion('ok', [
  Done.extend({ ranking: LeagueRanking }),
  Refused,
]);

const LeagueCode = z.string().max(64);

export const sharing = {
  'lesson:export': {
    input: OfSession,
    output: z.union([
      z.object({ cancelled: z.literal(true) }),
      z.object({ path: z.string(), bytes: z.number(), fileCount: Count }),
    ]),
  },
  'lesson:import': {
    // A package, or the folder of an unpacked one.
    input: ImportTarget.extend({ path: FilePath }),
    output: LessonImportResult,
  },

  'share:create': {
    input: z.object({
      sessionId: Id,
      recipients: z.array(z.string()),
      message: z.string().optional(),
      expiresInDays: z.number().optional(),
      includeAudio: z.boolean().optional(),
    }),
    output: z.object({
      shareId: z.string(),
      link: z.string(),
      expiresAt: z.string(),
      recipients: z.array(z.string()),
      bytes: z.number(),
    }),
  },
  'share:list': { input: Empty, output: z.object({ shares: z.array(ShareSummary) }) },
  'share:revoke': { input: z.object({ shareId: z.string() }), output: Done },
  'share:fetch': {
    // A malformed link is refused by the share client, in words that the windows know.
    input: ImportTarget.extend({ shareId: z.string(), secret: z.string() }),
    output: LessonImportResult.extend({ meta: ShareIncomingMeta }),
  },
  // Asks for the lessons that arrived before there was a window to show them.
  'share:pending': { input: Empty, output: z.object({ pending: Count }) },

  'social:get': { input: Empty, output: SocialState },
  'social:setName': { input: z.object({ displayName: z.string() }), output: Done },
  'social:create': {
    input: z.object({ name: z.string(), displayName: z.string() }),
    output: z.discriminatedUnion('ok', [
      Done.extend({ code: z.string(), name: z.string() }),
      Refused,
    ]),
  },
  'social:join': {
    input: z.object({ code: LeagueCode, displayName: z.string() }),
    output: RankingOrRefused,
  },
  'social:league': { input: z.object({ code: LeagueCode }), output: RankingOrRefused },
  'social:leave': { input: z.object({ code: LeagueCode }), output: Done },

  'media:usage': {
    input: Empty,
    output: z.object({
      signedIn: z.boolean(),
      usedBytes: z.number(),
      quotaBytes: z.number(),
      canUpload: z.boolean(),
      // What has been uploaded.
      packs: z.array(z.object({ sessionId: z.string(), kind: z.string(), bytes: z.number() })),
    }),
  },
  'media:uploadAudio': {
    input: OfSession,
    output: z.object({ bytes: z.number(), durationSec: z.number() }),
  },
  'media:uploadState': {
    input: OfSession,
    // How much is sent while it runs; else why the last one failed, if it did.
    output: z.object({ percent: z.number().nullable(), error: z.string().nullable() }),
  },
  'media:remove': {
    input: z.object({ sessionId: Id, kind: z.string().min(1).max(64) }),
    output: Done,
  },

  'sync:status': {
    input: Empty,
    // `hasFailed`: what was last to be sent could not be.
    output: z.object({ enabled: z.boolean(), hasFailed: z.boolean().optional() }),
  },
  'sync:setEnabled': { input: z.object({ enabled: z.boolean() }), output: Done },
  'sync:pairCreate': {
    input: Empty,
    output: z.discriminatedUnion('ok', [
      // The time as the sync service gives it; nothing reads it.
      Done.extend({ code: z.string(), expiresAt: z.union([z.string(), z.number()]) }),
      Refused,
    ]),
  },
};
