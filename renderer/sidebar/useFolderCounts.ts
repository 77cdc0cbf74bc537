import { useMemo } from 'react';
import type { FolderWire, SessionListItem } from '../../shared/records';
import { filterByFolder } from '../data/folders';

/** How many sessions each folder holds, by its id. */
export function useFolderCounts(
  folders: FolderWire[],
  items: SessionListItem[],
): ReadonlyMap<string, number> {
  return useMemo(
    () =>
      new Map(folders.map((folder) => [folder.id, filterByFolder(items, folder, folders).length])),
    [folders, items],
  );
}
