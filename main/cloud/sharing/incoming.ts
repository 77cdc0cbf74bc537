import { createHash, randomBytes } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { z } from 'zod';
import { platform } from '../../../platform';
import type { ChannelReply } from '../../../shared/contracts';
import { can } from '../../../shared/editions';
import type { EventPayload } from '../../../shared/events';
import { codeOf, failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import { ShareFetchErrorCode, type ShareIncomingMeta } from '../../../shared/records';
import { emitEvent } from '../../core/ipc';
import { type ImportOptions, importLessonFile } from '../../study/lessons/importLesson';
import { askService, jsonOf, untilSilent } from '../services';
import { type Arrival, deliverArrivals, isShareLink, type ShareLink } from './arrivals';

const PROGRESS_STEP = 256 * 1024;

/** A window listens: it gets the lessons that have been opened, and those to come. */
export function flushPendingLessons(): number {
  return deliverArrivals((arrival) => void tellWindows(arrival));
}

/** Of a shared lesson only what the service says about it: the user is asked before it is fetched. */
async function tellWindows(arrival: Arrival): Promise<void> {
  if (arrival.kind === 'file') return emitEvent('lesson:openFile', { path: arrival.path });
  const { link } = arrival;
  try {
    emitEvent('share:incoming', { ...link, meta: await fetchShareMeta(link) });
  } catch (failed) {
    const { data: error = 'network' } = ShareFetchErrorCode.safeParse(codeOf(failed));
    emitEvent('share:incoming', { ...link, meta: null, error });
  }
}

/** Fetches a shared lesson, and makes a session of it. */
export async function fetchAndImportLesson({
  shareId,
  secret,
  ...options
}: ShareLink & ImportOptions): Promise<ChannelReply<'share:fetch'>> {
  const link = { shareId, secret };
  const meta = await fetchShareMeta(link);
  const tell = (progress: Omit<EventPayload<'share:incomingProgress'>, 'shareId'>) =>
    emitEvent('share:incomingProgress', { shareId, ...progress });
  const whole = { bytesDone: meta.bytes, bytesTotal: meta.bytes };
  const name = `brivana-share-${randomBytes(6).toString('hex')}.brivana`;
  const path = join(platform.app.tempPath(), name);
  try {
    await downloadPackage(link, meta, path, (bytesDone, bytesTotal) =>
      tell({ phase: 'downloading', bytesDone, bytesTotal }),
    );
    tell({ phase: 'importing', ...whole });
    const imported = await importLessonFile(path, options);
    tell({ phase: 'done', ...whole });
    return { ...imported, meta };
  } finally {
    await rm(path, { force: true }).catch(() => {});
  }
}

const text = z.string().min(1).nullable().catch(null);

const ShareMeta = z.object({
  ok: z.literal(true),
  title: z.string().catch(''),
  language: text,
  sender: text,
  senderName: text,
  message: text,
  bytes: z.number().nonnegative().catch(0),
  sha256: text,
  includesAudio: z.boolean().catch(false),
  createdAt: text,
  expiresAt: text,
});

async function fetchShareMeta(link: ShareLink): Promise<ShareIncomingMeta> {
  const response = await ask('meta', link);
  const { data: answer } = ShareMeta.safeParse(await jsonOf(response));
  if (!answer) throw failure('network', 'malformed meta');
  const { ok, ...meta } = answer;
  return { shareId: link.shareId, ...meta };
}

/** Leaves the file there only when it is what the sender has sent. */
async function downloadPackage(
  link: ShareLink,
  meta: ShareIncomingMeta,
  path: string,
  onProgress: (bytes: number, total: number) => void,
): Promise<void> {
  const { signal, goesOn } = untilSilent();
  const response = await ask('blob', link, signal);
  if (!response.body) throw failure('network', 'empty body');
  const total = Number(response.headers.get('content-length') ?? meta.bytes);
  const hash = createHash('sha256');
  let bytes = 0;
  let told = 0;
  try {
    await pipeline(
      // The stream of Node's own fetch, which goes by the browser's type.
      Readable.fromWeb(response.body as ReadableStream),
      async function* (chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          goesOn();
          hash.update(chunk);
          bytes += chunk.length;
          if (bytes - told >= PROGRESS_STEP) {
            onProgress(bytes, total);
            told = bytes;
          }
          yield chunk;
        }
      },
      createWriteStream(path),
    );
  } catch (error) {
    throw codeOf(error) ? error : failure('network', messageOf(error)); // the disk may be full
  }
  const isWhole = meta.bytes === 0 || meta.bytes === bytes;
  if (!isWhole || (meta.sha256 && meta.sha256 !== hash.digest('hex')))
    throw failure('bad_hash', `${bytes} byte(s) downloaded`);
  onProgress(bytes, total);
}

// ---- Talk with the service, which needs no account

async function ask(
  what: 'meta' | 'blob',
  link: ShareLink,
  signal?: AbortSignal,
): Promise<Response> {
  if (!can('shareLinks')) throw failure('invalid_link', 'unsupported_edition');
  if (!isShareLink(link)) throw failure('invalid_link');
  const query = new URLSearchParams({ k: link.secret });
  let response: Response;
  try {
    response = await askService('share', `/v1/share/${link.shareId}/${what}?${query}`, {
      ...(signal && { signal }),
    });
  } catch (error) {
    throw failure('network', messageOf(error));
  }
  if (response.ok) return response;
  throw refusalOf(response.status, (await jsonOf(response)).error);
}

const REFUSALS = ['bad_secret', 'not_found', 'revoked', 'expired', 'not_uploaded'] as const;

function refusalOf(status: number, error: unknown): Error {
  const said = REFUSALS.find((code) => code === error);
  if (said) return failure(said);
  if (status === 403) return failure('bad_secret');
  if (status === 404) return failure('not_found');
  if (status === 410) return failure('expired');
  return failure('network', `HTTP ${status}`);
}
