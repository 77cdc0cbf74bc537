import type { EntityKind } from '../../shared/relations';
import type { Space } from '../../shared/session';
import { readStored, writeStored } from './storage';

/** What the main window shows: a page and what it is about. */
export type View =
  | {
      kind:
        | 'new-recording'
        | 'people'
        | 'organisations'
        | 'projects'
        | 'relation-types'
        | 'study-progress'
        | 'study-home';
    }
  /** Opens at the chapter of that id. */
  | { kind: 'settings'; section?: string }
  | { kind: 'session'; id: string; seekSec?: number }
  | { kind: 'person' | 'organisation' | 'project'; id: string }
  /** Without an id or a flag: all sessions of the space. */
  | { kind: 'folder'; id: string | null; root?: boolean; inbox?: boolean; favorites?: boolean }
  | { kind: 'search'; initialQuery?: string };

/** The last one is on screen. */
export type History = readonly [View, ...View[]];

const KINDS: ReadonlySet<unknown> = new Set<View['kind']>([
  'new-recording',
  'session',
  'folder',
  'people',
  'person',
  'organisations',
  'organisation',
  'projects',
  'project',
  'search',
  'settings',
  'relation-types',
  'study-progress',
  'study-home',
]);

const NAV_KEY = 'orbelo.nav';

export function isView(value: unknown): value is View {
  if (typeof value !== 'object' || value === null) return false;
  const { kind, id } = value as { kind?: unknown; id?: unknown };
  return KINDS.has(kind) && (id === undefined || id === null || typeof id === 'string');
}

/** The same page about the same thing; where a page starts (a second, a query) makes no difference. */
export function viewsEqual(a: View, b: View): boolean {
  const one: Place = a;
  const other: Place = b;
  return (
    one.kind === other.kind &&
    one.id === other.id &&
    !!one.root === !!other.root &&
    !!one.inbox === !!other.inbox &&
    !!one.favorites === !!other.favorites
  );
}

interface Place {
  kind: View['kind'];
  id?: string | null;
  root?: boolean;
  inbox?: boolean;
  favorites?: boolean;
}

export function spaceLanding(space: Space): History {
  return space === 'study' ? [{ kind: 'study-home' }] : [{ kind: 'folder', id: null, root: true }];
}

export function currentView(history: History): View {
  return history.at(-1) ?? history[0];
}

export function pushView(history: History, view: View): History {
  // An entry of its own: what its page keeps belongs to no other visit.
  if (!viewsEqual(currentView(history), view)) return [...history, { ...view }];
  // Another find in the session on screen jumps to its second, without a further entry to go back to.
  const jumps = view.kind === 'session' && view.seekSec !== undefined;
  return jumps ? ([...history.slice(0, -1), view] as unknown as History) : history;
}

export function popView(history: History): History {
  return history.length > 1 ? (history.slice(0, -1) as unknown as History) : history;
}

/** Puts a view in the place of the current one, which no longer exists. */
export function replaceView(history: History, view: View): History {
  return pushView(popView(history), view);
}

export function openEntity(setView: (view: View) => void) {
  return (kind: EntityKind, id: string) => setView({ kind, id });
}

export function readStoredHistory(space: Space): History | null {
  try {
    const stored = JSON.parse(readStored(NAV_KEY) ?? '') as { space?: unknown; history?: unknown };
    if (stored.space !== space || !Array.isArray(stored.history)) return null;
    const [first, ...rest] = stored.history.filter(isView).map(withoutSeek);
    return first ? [first, ...rest] : null;
  } catch {
    return null;
  }
}

export function writeStoredHistory(space: Space, history: History): void {
  writeStored(NAV_KEY, JSON.stringify({ space, history }));
}

/** A session opened again after a restart doesn't jump to where it was once opened. */
function withoutSeek(view: View): View {
  return view.kind === 'session' ? { kind: 'session', id: view.id } : view;
}
