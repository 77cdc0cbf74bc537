import { CAPTURE_HOST } from '../captureAddress';
import { PAGE_ORIGIN } from '../pageAddress';

/**
 * An answer crosses to the page in one message, and nothing else gets past it meanwhile. So a file
 * that a page fetches whole comes in pieces, each when the page is ready for it.
 */
export function fetchFilesInPieces(): void {
  const fetchAtOnce = window.fetch;
  window.fetch = async (input, init) => {
    const request = new Request(input, init);
    if (!isWholeFile(request)) return fetchAtOnce(request);
    const fetchFrom = (start: number) => {
      const piece = new Request(request);
      piece.headers.set('range', `bytes=${start}-`);
      return fetchAtOnce(piece);
    };
    const first = await fetchFrom(0).catch(() => null);
    if (!first) return fetchAtOnce(request); // an empty file has no first piece
    const total = totalOf(first);
    return total === null ? first : joined(first, total, fetchFrom);
  };
}

const NO_FILES = [new URL(PAGE_ORIGIN).host, `${CAPTURE_HOST}.invalid`];

function isWholeFile({ method, url, headers }: Request): boolean {
  const { host } = new URL(url);
  const isMedia = host.endsWith('.invalid') && !NO_FILES.includes(host);
  return isMedia && method === 'GET' && !headers.has('range');
}

/** Null when the answer isn't a piece. */
function totalOf({ status, headers }: Response): number | null {
  const total = /\/(\d+)$/.exec(headers.get('content-range') ?? '')?.[1];
  return status === 206 && total ? Number(total) : null;
}

function joined(
  first: Response,
  total: number,
  fetchFrom: (start: number) => Promise<Response>,
): Response {
  let at = 0;
  const body = new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        const piece = at === 0 ? first : await fetchFrom(at);
        if (totalOf(piece) === null) throw new TypeError('the file got shorter while it was read');
        const bytes = new Uint8Array(await piece.arrayBuffer()).subarray(0, total - at); // it may grow
        at += bytes.length;
        controller.enqueue(bytes);
        if (at >= total) controller.close();
      },
    },
    { highWaterMark: 0 },
  );
  const headers = new Headers(first.headers);
  headers.delete('content-range');
  headers.set('content-length', String(total));
  const response = new Response(body, { headers });
  return Object.defineProperty(response, 'url', { value: first.url });
}
