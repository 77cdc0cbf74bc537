import { z } from 'zod';
import { SessionListItem } from '../records';
import { Id, Space } from '../session';
import { TimelineEvent, VideoManifest } from '../sessionFiles';
import { HexColor } from '../settings';
import { Count, Done, Empty, FilePath, OfSession } from './common';

const PngDataUrl = z.string().min(32).max(12_000_000);

/** What the session's cover is to be made from. */
const NewCover = z.discriminatedUnion('source', [
  OfSession.extend({
    source: z.literal('frame'),
    // Relative to the session's folder.
    screenshotPath: z.string().min(1).max(512),
  }),
  OfSession.extend({
    source: z.literal('generated'),
    backgroundColor: HexColor,
    pngDataUrl: PngDataUrl,
  }),
  OfSession.extend({ source: z.literal('upload'), pngDataUrl: PngDataUrl }),
  OfSession.extend({ source: z.literal('default') }),
]);

const Repair = z.object({
  recovered: z.boolean(),
  status: z.string(),
  reason: z.enum(['recovered', 'already-ready', 'no-data', 'not-found']),
  found: z.object({
    micChunks: Count,
    systemChunks: Count,
    screenshots: Count,
    hasTranscript: z.boolean(),
    hasVideo: z.boolean(),
  }),
});

const SavedFile = z.object({ saved: z.boolean(), path: z.string().optional() });

export const sessions = {
  'sessions:list': { input: Empty, output: z.object({ items: z.array(SessionListItem) }) },
  'sessions:get': { input: OfSession, output: SessionListItem },
  'sessions:reveal': { input: OfSession, output: Empty },
  'sessions:delete': {
    input: z.object({
      sessionId: Id,
      scope: z.enum(['all', 'raw', 'audio', 'screenshots', 'video']),
    }),
    output: z.object({ bytesFreed: Count }),
  },
  'sessions:repair': { input: OfSession, output: Repair },
  'sessions:updateTitle': {
    input: z.object({ sessionId: Id, title: z.string().min(1).max(512) }),
    output: Done,
  },
  'sessions:setSuggestedTitle': {
    // Empty: no suggestion any more.
    input: z.object({ sessionId: Id, title: z.string().max(512) }),
    output: Done,
  },
  'sessions:setTags': {
    input: z.object({ sessionId: Id, tags: z.array(z.string().max(64)).max(64) }),
    output: Done.extend({ tags: z.array(z.string()) }),
  },
  'sessions:setFavorite': {
    input: z.object({ sessionId: Id, favorite: z.boolean() }),
    output: Done.extend({ favorite: z.boolean() }),
  },
  'sessions:setSpace': {
    input: z.object({ sessionId: Id, space: Space }),
    output: Done.extend({ space: Space }),
  },
  'sessions:setOwnerExcluded': {
    input: z.object({ sessionId: Id, excluded: z.boolean() }),
    output: Done.extend({ ownerExcluded: z.boolean() }),
  },
  'sessions:trim': {
    // null: keep everything after the start.
    input: z.object({
      sessionId: Id,
      startSec: z.number().nonnegative(),
      endSec: z.number().positive().nullable(),
    }),
    output: Done.extend({ keptDurationSec: z.number().nonnegative() }),
  },
  'sessions:setThumbnail': {
    input: NewCover,
    output: Done.extend({ thumbnailPath: z.string().nullable() }),
  },

  'session:probeMedia': {
    input: z.object({ filePath: FilePath }),
    output: z.object({ suggestedTitle: z.string(), fileDate: z.string().nullable() }),
  },
  'session:importMedia': {
    input: z.object({
      filePath: FilePath,
      title: z.string().max(512).optional(),
      language: z.string().max(16).optional(),
      startedAt: z.string().max(64).optional(),
      space: Space.optional(),
    }),
    output: z.object({
      id: z.string(),
      path: z.string(),
      durationSec: z.number().nonnegative(),
    }),
  },
  'session:emailSummary': {
    input: z.object({
      sessionId: Id,
      provider: z.enum(['mailto', 'gmail']).optional(),
      // The language model may shorten a summary that is too long for the address.
      condense: z.boolean().optional(),
    }),
    output: z.object({
      opened: z.boolean(),
      recipients: Count,
      reason: z.string().optional(),
      url: z.string().optional(),
      tooLong: z.boolean().optional(),
    }),
  },
  'session:emailSummaryToSelf': {
    input: OfSession,
    output: z.object({
      sent: z.boolean(),
      email: z.string().optional(),
      reason: z.string().optional(),
    }),
  },
  'session:exportWord': {
    input: z.object({
      markdown: z.string().min(1).max(200_000),
      title: z.string().max(256),
      suggestedName: z.string().max(256),
    }),
    output: SavedFile,
  },
  'session:exportIcs': {
    input: z.object({
      ics: z.string().min(1).max(100_000),
      suggestedName: z.string().max(256),
    }),
    output: SavedFile,
  },

  'video:getManifest': {
    input: OfSession,
    output: z.object({ manifest: VideoManifest.nullable() }),
  },
  'audio:ensureConcat': {
    input: z.object({
      sessionId: Id,
      source: z.enum(['mic', 'system', 'mixed']).optional(),
    }),
    output: z.object({
      // Relative to the session's folder.
      relativePath: z.string(),
      durationSec: z.number().nonnegative(),
      cached: z.boolean(),
      available: z.object({ mic: z.boolean(), system: z.boolean() }),
    }),
  },
  'timeline:get': {
    input: OfSession,
    output: z.object({
      timeline: z.object({ events: z.array(TimelineEvent) }).nullable(),
    }),
  },
};
