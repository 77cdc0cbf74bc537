import { createHash, randomBytes } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { z } from 'zod';
import { platform } from '../../../platform';
import type { ChannelReply, ChannelRequest } from '../../../shared/contracts';
import type { ShareSummary } from '../../../shared/contracts/sharing';
import { can } from '../../../shared/editions';
import type { EventPayload } from '../../../shared/events';
import { codeOf, type FailureCode, failure } from '../../../shared/failures';
import { isRecord } from '../../../shared/isRecord';
import { messageOf } from '../../../shared/messageOf';
import type { UiLanguage } from '../../../shared/settings';
import { accountToken } from '../../core/accountToken';
import { readSession } from '../../store/sessions';
import { exportLesson } from '../../study/lessons/exportLesson';
import { getDisplayName } from '../leagues';
import { askService, jsonOf, untilSilent, withFile } from '../services';

// Lessons for classmates. The service keeps the package and sends each of them a link by e-mail.

type Progress = Omit<EventPayload<'share:progress'>, 'sessionId'>;

/** A share that can't be completed is taken back, unless the service is out of reach. */
export async function shareLesson(
  { sessionId, recipients, message, expiresInDays, includeAudio }: ChannelRequest<'share:create'>,
  lang: UiLanguage,
  onProgress: (progress: Progress) => void,
): Promise<ChannelReply<'share:create'>> {
  if (recipients.length === 0) throw shareFailure('bad_request', 'no_recipients');
  await identity(); // nobody waits for a package that can't be sent
  const session = await readSession(sessionId);
  const name = `brivana-share-${randomBytes(8).toString('hex')}.brivana`;
  const path = join(platform.app.tempPath(), name);
  try {
    onProgress({ phase: 'packaging', pct: 0 });
    const { bytes } = await exportLesson(sessionId, path);
    const sha256 = await hashOf(path);
    onProgress({ phase: 'packaging', pct: 100 });

    const senderName = await getDisplayName().catch(() => null);
    const share = await createShare({
      title: session.title,
      bytes,
      sha256,
      recipients,
      ...(session.language && { language: session.language }),
      ...(message && { message }),
      ...(includeAudio && { includesAudio: true }),
      ...(expiresInDays !== undefined && { expiresInDays }),
      lang,
      ...(senderName && { senderName }),
    });
    const { shareId, link, expiresAt, maxBytes } = share;
    try {
      if (maxBytes > 0 && bytes > maxBytes) throw shareFailure('too_large', 'package', maxBytes);
      onProgress({ phase: 'uploading', pct: 0 });
      await upload(share, { path, bytes, lang }, (sent) =>
        onProgress({ phase: 'uploading', pct: Math.round((sent / bytes) * 100) }),
      );
    } catch (error) {
      if (codeOf(error) !== 'network') await revokeShare(shareId).catch(() => {});
      throw error;
    }
    // The service writes to the recipients by itself.
    onProgress({ phase: 'notifying', pct: 100 });
    onProgress({ phase: 'done', pct: 100 });
    return { shareId, link, expiresAt, recipients, bytes };
  } finally {
    await rm(path, { force: true }).catch(() => {});
  }
}

const text = z.string().catch('');
const amount = z.number().nonnegative().catch(0);

const CreatedShare = z.object({
  shareId: z.string().min(1),
  secret: z.string().min(1),
  link: text,
  expiresAt: text,
  maxBytes: amount,
});
type CreatedShare = z.infer<typeof CreatedShare>;

async function createShare(share: object): Promise<CreatedShare> {
  const created = CreatedShare.safeParse(await post('create', share));
  if (created.success) return created.data;
  throw shareFailure('internal', 'bad_response');
}

async function upload(
  { shareId, secret }: CreatedShare,
  { path, bytes, lang }: { path: string; bytes: number; lang: UiLanguage },
  onSent: (bytes: number) => void,
): Promise<void> {
  const query = new URLSearchParams({ lang });
  const { signal, goesOn } = untilSilent();
  const report = (sent: number) => {
    goesOn();
    onSent(sent);
  };
  await ask(`/v1/share/${encodeURIComponent(shareId)}/blob?${query}`, {
    ...withFile(path, report),
    headers: {
      'content-type': 'application/zip',
      'content-length': String(bytes),
      'x-share-secret': secret,
    },
    signal,
  });
  onSent(bytes);
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}

// ---- What was shared

const time = z.string().min(1).nullable().catch(null);
const record = <S extends z.ZodRawShape>(shape: S) =>
  z.preprocess((value) => (isRecord(value) ? value : {}), z.object(shape));

const ListedShare = record({
  shareId: text,
  title: text,
  createdAt: text,
  expiresAt: text,
  bytes: amount,
  recipients: z.array(record({ email: text, sentAt: time, openedAt: time, error: time })).catch([]),
  downloads: amount,
  revoked: z.boolean().catch(false),
  expired: z.boolean().optional().catch(undefined),
});

/** Newest first. */
export async function listShares(): Promise<ShareSummary[]> {
  if (!can('shareLinks')) return [];
  const { shares } = await post('list', {});
  return (Array.isArray(shares) ? shares : [])
    .map((share) => ListedShare.parse(share))
    .filter(({ shareId }) => shareId !== '')
    .map(({ expired, ...share }) => ({
      ...share,
      expired: expired ?? Date.parse(share.expiresAt) <= Date.now(),
    }))
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt));
}

/** Its link stops working at once; lessons that were imported stay. */
export async function revokeShare(shareId: string): Promise<void> {
  await post('revoke', { shareId });
}

// ---- Talk with the service

async function post(action: string, body: object): Promise<Record<string, unknown>> {
  const response = await ask(`/v1/share/${action}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  const answer = await response.json().catch(() => null);
  if (isRecord(answer)) return answer;
  throw shareFailure('internal', 'bad_response');
}

async function ask(path: string, request: Parameters<typeof askService>[2]): Promise<Response> {
  const token = await identity();
  let response: Response;
  try {
    response = await askService('share', path, { ...request, token });
  } catch (error) {
    throw shareFailure('network', messageOf(error));
  }
  if (response.ok) return response;
  throw refusalOf(response.status, await jsonOf(response));
}

async function identity(): Promise<string> {
  const token = await accountToken();
  if (!token) throw shareFailure('invalid_token', 'no_identity');
  if (!can('shareLinks')) throw shareFailure('bad_request', 'unsupported_edition');
  return token;
}

const REFUSALS = [
  'invalid_token',
  'invalid_email',
  'too_many_recipients',
  'rate_limited',
  'too_large',
  'bad_secret',
  'not_found',
  'revoked',
  'expired',
  'not_uploaded',
  'bad_request',
  'internal',
] as const satisfies FailureCode[];

const BY_STATUS: Record<number, FailureCode> = {
  401: 'invalid_token',
  404: 'not_found',
  413: 'too_large',
  429: 'rate_limited',
};

function refusalOf(status: number, { error, reason, limit }: Record<string, unknown>): Error {
  const code =
    REFUSALS.find((known) => known === error) ??
    BY_STATUS[status] ??
    (status >= 500 ? 'internal' : 'bad_request');
  return shareFailure(code, reason, limit);
}

/** Such as "too_large: package limit=26214400"; windows read the limit out of it. */
function shareFailure(code: FailureCode, reason?: unknown, limit?: unknown): Error {
  const words = [
    typeof reason === 'string' && reason,
    typeof limit === 'number' && `limit=${limit}`,
  ];
  return failure(code, words.filter(Boolean).join(' '));
}
