import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { platform } from '../../../platform';
import { can } from '../../../shared/editions';
import { findMainWindow } from '../../core/mainWindow';

// Lessons that come from outside: a link in an e-mail, or a file that the user opens. This is loaded
// before the browser starts, so it needs little.

export interface ShareLink {
  shareId: string;
  /** Whoever has it can fetch the lesson: it must reach no log and no file. */
  secret: string;
}

export type Arrival = { kind: 'share'; link: ShareLink } | { kind: 'file'; path: string };

const SHARE_ID_RE = /^[\w-]{22}$/;
const SHARE_SECRET_RE = /^[\w-]{16,64}$/;

/** False when the program runs already: that start has heard what this one was to open. */
export async function initShareDeepLinks(): Promise<boolean> {
  // Unpackaged builds may run side by side.
  const { app } = platform;
  if (app.isPackaged && !(await app.requestSingleInstanceLock())) return false;
  app.on('open-url', (url) => {
    const link = parseShareDeepLink(url);
    take(link ? [{ kind: 'share', link }] : []);
  });
  app.on('open-file', (path) => {
    if (isLessonFilePath(path)) take([{ kind: 'file', path }]);
  });
  take(lessonsFromArgv(app.args, process.cwd()));
  return true;
}

/** Another start hands over its arguments, and the folder in which it was called. */
export function takeSecondStart(args: readonly string[], workingFolder: string): void {
  take(lessonsFromArgv(args, workingFolder));
}

// ---- Until a window listens

let pending: Arrival[] = [];
let deliver: ((arrival: Arrival) => void) | null = null;

function take(arrivals: Arrival[]): void {
  findMainWindow()?.show();
  // The window offers the newest first, and those that came together in their order.
  for (const arrival of arrivals.reverse()) {
    if (arrival.kind === 'share' && !can('shareLinks')) continue;
    if (deliver) deliver(arrival);
    else pending.push(arrival);
  }
}

/** Delivers what has come so far, and all that comes from now on. Answers how many there were. */
export function deliverArrivals(to: (arrival: Arrival) => void): number {
  const waiting = pending;
  pending = [];
  deliver = to;
  waiting.forEach(to);
  return waiting.length;
}

/** For a window that begins anew, until it listens again. */
export function holdArrivals(): void {
  deliver = null;
}

// ---- What is a lesson

/** Those among a start's arguments; options never count. */
export function lessonsFromArgv(args: readonly string[], workingFolder: string): Arrival[] {
  return args.flatMap((arg): Arrival[] => {
    if (arg.startsWith('-')) return [];
    const link = parseShareDeepLink(arg);
    if (link) return [{ kind: 'share', link }];
    return isLessonFilePath(arg) ? [{ kind: 'file', path: pathOf(arg, workingFolder) }] : [];
  });
}

/** Understands "brivana://import?s=<share id>&k=<secret>". */
export function parseShareDeepLink(raw: string): ShareLink | undefined {
  const text = raw.trim();
  if (!/^brivana:/i.test(text) || !URL.canParse(text)) return undefined;
  const { host, pathname, searchParams } = new URL(text);
  const action = (host || pathname).replace(/^\/+|\/+$/g, '').toLowerCase();
  const shareId = searchParams.get('s') ?? '';
  const secret = searchParams.get('k') ?? '';
  return action === 'import' && isShareLink({ shareId, secret }) ? { shareId, secret } : undefined;
}

export function isShareLink({ shareId, secret }: ShareLink): boolean {
  return SHARE_ID_RE.test(shareId) && SHARE_SECRET_RE.test(secret);
}

function isLessonFilePath(path: string): boolean {
  return path.toLowerCase().endsWith('.brivana');
}

/** File managers may name a file by its address. One that is none must not keep Orbelo from starting. */
function pathOf(arg: string, workingFolder: string): string {
  try {
    if (/^file:\/\/\//i.test(arg)) return fileURLToPath(arg);
  } catch {
    // The window says that there is no such file.
  }
  return resolve(workingFolder, arg);
}
