import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Session, Space } from '../../shared/session';
import type { TextKey } from '../../shared/translations';
import { badgeIconFor, filterByFolder, isOrganized } from '../data/folders';
import type { IconName } from '../ui/icons';

/** Which sessions a page lists: those of a folder, or of a part of the space. */
export type Scope =
  { kind: 'root' | 'inbox' | 'favorites' | 'all' } | { kind: 'folder'; folder: FolderWire };

export function sessionsIn(
  scope: Scope,
  items: SessionListItem[],
  folders: FolderWire[],
): SessionListItem[] {
  switch (scope.kind) {
    case 'folder':
      return filterByFolder(items, scope.folder, folders);
    case 'favorites':
      return items.filter(({ session }) => session.favorite === true);
    case 'inbox':
      return items.filter((item) => !isOrganized(item, folders));
    default:
      return items;
  }
}

interface ScopeTexts {
  icon: IconName;
  /** Null where the page is called as its folder. */
  title: TextKey | null;
  search: TextKey;
  empty: TextKey;
}

export function textsOf(scope: Scope, space: Space, hasSessions: boolean): ScopeTexts {
  const nothing = 'folder.empty.noSessions';
  switch (scope.kind) {
    case 'root':
      return {
        icon: 'home',
        title: `space.${space}`,
        search: 'folder.searchPlaceholder.all',
        empty: nothing,
      };
    case 'inbox':
      return {
        icon: 'inbox',
        title: 'nav.inbox',
        search: 'folder.searchPlaceholder.inbox',
        empty: hasSessions ? 'folder.empty.inbox' : nothing,
      };
    case 'favorites':
      return {
        icon: 'star',
        title: 'nav.favorites',
        search: 'folder.searchPlaceholder.favorites',
        empty: 'folder.empty.favorites',
      };
    case 'folder': {
      const { folder } = scope;
      const isManual = folder.kind === 'manual';
      return {
        icon: isManual ? badgeIconFor(folder, space) : 'bookmark',
        title: null,
        search: 'folder.searchPlaceholder.folder',
        empty: isManual ? 'folder.empty.folder' : nothing,
      };
    }
    default:
      return {
        icon: 'archive',
        title: 'nav.allSessions',
        search: 'folder.searchPlaceholder.all',
        empty: nothing,
      };
  }
}

/** Names the scope, so that another one begins with an empty search. */
export function scopeKey(scope: Scope, space: Space): string {
  return scope.kind === 'folder' ? `folder:${scope.folder.id}` : `${scope.kind}:${space}`;
}

/** Recorded time: pauses, and the days before a meeting went on, don't count. */
export function recordedSec({
  startedAt,
  endedAt,
  pauses = [],
}: Pick<Session, 'startedAt' | 'endedAt' | 'pauses'>): number {
  const wholeSec = (Date.parse(endedAt ?? '') - Date.parse(startedAt)) / 1000;
  if (!(wholeSec > 0)) return 0;
  const pausedSec = pauses.reduce(
    (sum, { pausedAtSec, resumedAtSec = wholeSec }) => sum + resumedAtSec - pausedAtSec,
    0,
  );
  return Math.max(0, wholeSec - pausedSec);
}
