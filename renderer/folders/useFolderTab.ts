import type { FolderWire } from '../../shared/records';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { useKeptState } from '../data/keptState';
import { anySession, nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';

export type FolderTab = 'study' | 'sessions' | 'graph';

const TABS: FolderTab[] = ['study', 'sessions', 'graph'];

/**
 * What a folder shows. A course opens with its studies, unless it has none yet but lectures to read.
 * That is decided once; later the user's choice counts alone.
 */
export function useFolderTab(
  folder: FolderWire | null,
  space: Space,
  sessionCount: number | undefined,
) {
  const isCourse = folder !== null && space === 'study';
  const [chosen, choose] = useKeptState<FolderTab | null>('tab', null);
  const { value, error } = useLoaded(
    isCourse ? folder.id : '',
    async () => {
      if (!isCourse) return { hasMaterial: false, waiting: 0 };
      const [study, queue] = await Promise.all([
        invoke('folder:study', { folderId: folder.id }),
        invoke('study:queue', { folderId: folder.id }).catch(() => null),
      ]);
      return {
        hasMaterial: study.groups.some(({ items }) => items.length > 0),
        waiting: queue ? queue.counts.due + queue.counts.new : 0,
      };
    },
    isCourse ? anySession : nothing,
  );

  const isKnown = (value !== undefined && sessionCount !== undefined) || error !== undefined;
  const first = value && !value.hasMaterial && sessionCount ? 'sessions' : 'study';
  if (isCourse && !chosen && isKnown) choose(first);
  return {
    /** Null where there is only one page. */
    tabs: folder && TABS.filter((tab) => tab !== 'study' || isCourse),
    /** Null for a moment, while nobody knows what the course holds. */
    tab: isCourse ? chosen : ((folder && chosen) ?? 'sessions'),
    choose,
    hasMaterial: value?.hasMaterial ?? false,
    /** Cards that are due or new. */
    waiting: value?.waiting ?? 0,
  };
}
