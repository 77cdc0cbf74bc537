import { extname, join, normalize, sep } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { Protocol } from 'devtools-protocol';
import { CAPTURE_HOST } from '../captureAddress';
import type { Addresses, AddressRequest, AddressResponse } from '../index';
import { PAGE_ORIGIN } from '../pageAddress';
import type { Browser } from './browser';
import { answerCaptureRequest } from './captureFrames';
import { BRIDGE_FOLDER, bridgeScript, PAGE_FOLDER, readPageFile } from './pageFiles';
import { isPackaged } from './paths';

type Respond = (request: AddressRequest) => Promise<AddressResponse>;

const responders = new Map<string, Respond>([
  [hostOf(PAGE_ORIGIN), respondWithPageFile],
  [`${CAPTURE_HOST}.invalid`, answerCaptureRequest],
]);
const referers = new Map<string, string>();
let interceptAnew = () => {};

export const addresses: Addresses = {
  serve(name, respond) {
    responders.set(`${name}.invalid`, respond);
  },
  setReferer(host, referer) {
    referers.set(host, referer);
    interceptAnew();
  },
};

/** Whether the layer itself answers for an address, so that nobody else knows it. */
export function isServed(url: string): boolean {
  return URL.canParse(url) && responders.has(new URL(url).host);
}

export interface FrameRules {
  /** Only the windows' own pages may read the application's files; an embedded player's frame may not. */
  isWindow(frameId: string): boolean;
  /** False when the document must not load there. */
  admitsDocument(frameId: string, request: Protocol.Network.Request): boolean;
}

/** Answers the windows' requests for the application's own files, before they reach any network. */
export async function interceptRequests(browser: Browser, frames: FrameRules): Promise<void> {
  browser.on('Fetch.requestPaused', (event) => {
    handleRequest(browser, event, frames).catch(() => {}); // the page that asked has gone
  });
  const intercept = () =>
    browser.send('Fetch.enable', {
      patterns: [
        { urlPattern: 'https://*.invalid/*' },
        { urlPattern: '*', resourceType: 'Document' },
        ...[...referers.keys()].map((host) => ({ urlPattern: `https://${host}/*` })),
      ],
    });
  interceptAnew = () => void intercept().catch(() => {});
  await intercept();
}

async function handleRequest(
  browser: Browser,
  { requestId, request, frameId, resourceType }: Protocol.Fetch.RequestPausedEvent,
  frames: FrameRules,
): Promise<void> {
  if (resourceType === 'Document' && !frames.admitsDocument(frameId, request)) {
    await browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    return;
  }
  const url = new URL(request.url);
  const respond = responders.get(url.host);
  if (respond && frames.isWindow(frameId)) {
    const pieceBytes = resourceType === 'Media' ? PLAYED_BYTES : PIECE_BYTES;
    await answer(browser, requestId, respond, url, request, pieceBytes);
  } else if (url.host.endsWith('.invalid')) {
    await browser.send('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' });
  } else {
    const referer = referers.get(url.host);
    const headers = Object.entries({ ...request.headers, ...(referer && { Referer: referer }) });
    await browser.send('Fetch.continueRequest', {
      requestId,
      ...(referer && { headers: headers.map(([name, value]) => ({ name, value })) }),
    });
  }
}

async function answer(
  browser: Browser,
  requestId: string,
  respond: Respond,
  url: URL,
  { method, headers }: Protocol.Network.Request,
  pieceBytes: number,
): Promise<void> {
  const lowerCase = Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]);
  const asked = {
    path: url.pathname.slice(1),
    query: url.search,
    method,
    headers: withoutOpenRange(Object.fromEntries(lowerCase), pieceBytes),
  };
  const response = await respond(asked)
    .then(async (response) => ({ ...response, body: await wholeBody(response.body) }))
    .catch((error) => {
      console.error(`[addresses] ${url.href} failed: ${error}`);
      return null;
    });
  if (!response) {
    await browser.send('Fetch.failRequest', { requestId, errorReason: 'Failed' });
    return;
  }
  await browser.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: response.status,
    responseHeaders: Object.entries(response.headers).map(([name, value]) => ({ name, value })),
    body: response.body as unknown as string, // the protocol describes it as base64
  });
}

async function wholeBody(body: AddressResponse['body']): Promise<Buffer> {
  if (typeof body === 'string') return Buffer.from(body);
  return Buffer.isBuffer(body) ? body : buffer(body);
}

const PIECE_BYTES = 1 << 20;
/** Seconds of sound. A player that jumps waits for the first piece, and takes the next ones ahead. */
const PLAYED_BYTES = 1 << 17;

/**
 * An answer crosses to the browser whole. A player asks for "everything from here on", so it is
 * given the next piece only and asks again: memory stays flat and a long video seeks at once.
 */
function withoutOpenRange(
  headers: Record<string, string>,
  pieceBytes: number,
): Record<string, string> {
  const start = /^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1];
  if (start === undefined) return headers;
  return { ...headers, range: `bytes=${start}-${Number(start) + pieceBytes - 1}` };
}

function hostOf(origin: string): string {
  return new URL(origin).host;
}

const PAGE_FILE_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

/** The page's own files as they were built, or from the development server, at the same address. */
async function respondWithPageFile(request: AddressRequest): Promise<AddressResponse> {
  const response = await respondWithFile(request);
  if (request.path !== '' || response.status !== 200) return response;
  return { ...response, body: withBridge(String(response.body), await bridgeScript()) };
}

/**
 * The bridge runs before the page's own script, and before the page's policy holds. What the page
 * needs to be painted is on its way meanwhile: its script, its style, and the typefaces it names first.
 */
function withBridge(html: string, script: string): string {
  const pageScript = /<script type="module"[^>]* src="([^"]+)"/.exec(html)?.[1];
  const style = /<link rel="stylesheet"[^>]* href="([^"]+)"/.exec(html)?.[1];
  const safe = script.replace(/<(\/script|!--)/g, '<\\$1'); // either would end or upset the element
  const first = [
    style && `<link rel="preload" as="style" crossorigin href="${style}">`,
    pageScript && `<link rel="modulepreload" crossorigin href="${pageScript}">`,
    `<script>${safe}</script>`,
    // The first request needs them.
    '<link rel="modulepreload" href="/bridge/schemas.js">',
  ];
  return html.replace(POLICY, (policy) => first.filter(Boolean).join('') + policy);
}

const POLICY = /<meta\s+http-equiv="Content-Security-Policy"/;

async function respondWithFile(request: AddressRequest): Promise<AddressResponse> {
  const isBridge = request.path.startsWith('bridge/');
  const server = isPackaged ? undefined : process.env.ORBELO_DEV_SERVER;
  if (server && !isBridge) return forward(server, request);
  const folder = isBridge ? BRIDGE_FOLDER : PAGE_FOLDER;
  const name = decodeURIComponent(request.path.replace(/^bridge\//, '')) || 'index.html';
  const path = normalize(join(folder, name));
  const body = path.startsWith(folder + sep) ? await readPageFile(path).catch(() => null) : null;
  if (!body) return { status: 404, headers: {}, body: 'not found' };
  const type = PAGE_FILE_TYPES[extname(path)] ?? 'application/octet-stream';
  return { status: 200, headers: { 'content-type': type, 'cache-control': 'no-cache' }, body };
}

async function forward(
  server: string,
  { path, query, method, headers }: AddressRequest,
): Promise<AddressResponse> {
  const response = await fetch(new URL(path + query, server), {
    method,
    headers: { accept: headers.accept ?? '*/*' },
  });
  return {
    status: response.status,
    headers: { 'content-type': response.headers.get('content-type') ?? '' },
    body: Buffer.from(await response.arrayBuffer()),
  };
}
