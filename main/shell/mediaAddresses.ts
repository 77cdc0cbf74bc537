import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';
import { type AddressRequest, type AddressResponse, platform } from '../../platform';
import { MEDIA_HOSTS } from '../../shared/mediaUrl';
import { resolveCoverPath, resolveLogoPath, resolvePhotoPath } from '../store/directory';
import { SESSION_ID_RE, sessionsRoot } from '../store/foundations';

/** Lets the windows read recorded media and the directory's images under the addresses of `shared/mediaUrl.ts`. */
export function serveMediaAddresses(): void {
  platform.addresses.serve(MEDIA_HOSTS.session, serveSessionFile);
  const images = [
    { host: MEDIA_HOSTS.people, resolve: resolvePhotoPath, kind: 'photo' },
    { host: MEDIA_HOSTS.organisations, resolve: resolveLogoPath, kind: 'logo' },
    { host: MEDIA_HOSTS.projects, resolve: resolveCoverPath, kind: 'cover' },
  ];
  for (const { host, resolve, kind } of images)
    platform.addresses.serve(host, async (request) => {
      const path = resolve(decodeURIComponent(request.path));
      return path ? serveFile(path, request) : refuse(400, `invalid ${kind} filename`);
    });
}

async function serveSessionFile(request: AddressRequest): Promise<AddressResponse> {
  const [, sessionId = '', file = ''] = /^([^/]*)\/*(.*)$/s.exec(request.path) ?? [];
  if (!SESSION_ID_RE.test(sessionId)) return refuse(400, 'invalid session id');
  const root = join(sessionsRoot(), sessionId);
  const path = join(root, decodeURIComponent(file));
  if (path !== root && !path.startsWith(root + sep)) return refuse(403, 'refused: path escape');
  return serveFile(path, request);
}

/** A player's next piece in one go: by the usual 64 KB it takes four times as long. */
const READ_BYTES = 1 << 20;

/** The whole file, or the one stretch of bytes that was asked for. */
export async function serveFile(
  path: string,
  { headers }: Pick<AddressRequest, 'headers'>,
): Promise<AddressResponse> {
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile()) return refuse(404, 'not found');
  const total = stats.size;
  const common = {
    'Content-Type': contentTypeFor(path),
    'Accept-Ranges': 'bytes',
    'Access-Control-Allow-Origin': '*',
    'Access-Control-Expose-Headers': 'Accept-Ranges, Content-Range',
    'Cache-Control': 'no-cache',
  };
  if (headers.range === undefined) {
    return {
      status: 200,
      headers: { ...common, 'Content-Length': String(total) },
      body: createReadStream(path, { highWaterMark: READ_BYTES }),
    };
  }

  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(headers.range.trim()) ?? [];
  if (from === undefined) return refuseRange('invalid range', total);
  const start = Number(from);
  const end = to ? Math.min(Number(to), total - 1) : total - 1;
  if (start >= total || start > end) return refuseRange('range not satisfiable', total);
  return {
    status: 206,
    headers: {
      ...common,
      'Content-Range': `bytes ${start}-${end}/${total}`,
      'Content-Length': String(end - start + 1),
    },
    body: createReadStream(path, { start, end, highWaterMark: READ_BYTES }),
  };
}

const CONTENT_TYPES: Record<string, string> = {
  '.wav': 'audio/wav',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/opus',
  '.webm': 'video/webm',
  '.mp4': 'video/mp4',
  '.mov': 'video/quicktime',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.json': 'application/json',
  '.pdf': 'application/pdf',
};

export function contentTypeFor(path: string): string {
  return CONTENT_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
}

function refuse(status: number, text: string, headers = {}): AddressResponse {
  return { status, headers: { 'Content-Type': 'text/plain', ...headers }, body: text };
}

function refuseRange(text: string, total: number): AddressResponse {
  return refuse(416, text, { 'Content-Range': `bytes */${total}` });
}
