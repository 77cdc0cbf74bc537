import { createReadStream } from 'node:fs';
import { Readable } from 'node:stream';
import { BUILD, isUnreachableAddress } from '../../shared/build';

const SETTING = {
  account: 'ORBELO_ACCOUNT_API',
  media: 'ORBELO_MEDIA_API',
  share: 'ORBELO_SHARE_API',
  social: 'ORBELO_SOCIAL_API',
  sync: 'ORBELO_SYNC_API',
} as const;
export type Service = keyof typeof SETTING;

/** Files take longer: whoever sends or fetches one gives a signal of their own. */
const LONGEST_ANSWER_MS = 15_000;
const SILENT_MS = 60_000;

interface ServiceRequest extends Omit<RequestInit, 'headers'> {
  headers?: Record<string, string>;
  /** The account's, for services that ask for it in the header. */
  token?: string;
  /** A body that is a stream needs it. */
  duplex?: 'half';
}

/**
 * Sends a request to one of the maker's services. Fails when no answer comes; a refusal is an answer.
 * Callers have made sure that the edition allows it.
 */
export async function askService(
  service: Service,
  path: string,
  { token, headers, ...request }: ServiceRequest,
): Promise<Response> {
  const base = process.env[SETTING[service]] || BUILD.services[service];
  if (isUnreachableAddress(base)) throw new Error(`nobody runs the ${service} service yet`);
  const response = await fetch(base.replace(/\/+$/, '') + path, {
    signal: AbortSignal.timeout(LONGEST_ANSWER_MS),
    // With "error" Node forgets the signal once memory is tidied up, and an answer that hangs hangs on.
    redirect: 'manual',
    ...request,
    headers: { ...headers, ...(token && { authorization: `Bearer ${token}` }) },
  });
  if (response.status < 300 || response.status >= 400) return response;
  // The token goes to the service itself, and nowhere else.
  throw new Error(`the ${service} service sends on to another address`);
}

/** A list of texts is JSON already, which goes out piece by piece: whole it would hold up the program. */
export function postToService(
  service: Service,
  path: string,
  body: object | string[],
  request: ServiceRequest = {},
): Promise<Response> {
  return askService(service, path, {
    method: 'POST',
    ...(Array.isArray(body) ? inPieces(body) : { body: JSON.stringify(body) }),
    ...request,
    headers: { 'content-type': 'application/json', ...request.headers },
  });
}

function inPieces(texts: string[]): ServiceRequest {
  function* bytes() {
    for (const text of texts) yield Buffer.from(text);
  }
  return bodyOf(bytes());
}

/** For a file that the user waits for: however long it takes, its request ends a minute after the last `goesOn`. */
export function untilSilent(): { signal: AbortSignal; goesOn: () => void } {
  const silence = new AbortController();
  const end = () => silence.abort(new Error('nothing was sent for a minute'));
  const timer = setTimeout(end, SILENT_MS).unref();
  return { signal: silence.signal, goesOn: () => timer.refresh() };
}

const FILE_PIECE = 256 * 1024;

/** The request that uploads a file. It needs the file's length as its `content-length`. */
export function withFile(path: string, onSent: (bytes: number) => void): ServiceRequest {
  async function* pieces() {
    let sent = 0;
    for await (const piece of createReadStream(path, { highWaterMark: FILE_PIECE })) {
      yield piece as Buffer;
      sent += piece.length;
      onSent(sent);
    }
  }
  return { method: 'PUT', ...bodyOf(pieces()) };
}

/** Node's own fetch takes the stream, which goes by the browser's type. */
function bodyOf(pieces: Iterable<Buffer> | AsyncIterable<Buffer>): ServiceRequest {
  return { body: Readable.toWeb(Readable.from(pieces)) as ReadableStream, duplex: 'half' };
}

/** Empty when the answer is no JSON object. */
export async function jsonOf(response: Response): Promise<Record<string, unknown>> {
  const answer: unknown = await response.json().catch(() => null);
  return answer && typeof answer === 'object' ? (answer as Record<string, unknown>) : {};
}
