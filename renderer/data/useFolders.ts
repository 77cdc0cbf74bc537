import { useCallback, useEffect, useState } from 'react';
import type { FolderWire } from '../../shared/records';
import { invoke } from './bridge';
import { sessionsBus } from './sessionsBus';

/** The folders of every space, read again whenever sessions change; null until the first answer. */
export function useFolders() {
  const [folders, setFolders] = useState<FolderWire[] | null>(null);

  const refreshFolders = useCallback(async () => {
    try {
      setFolders((await invoke('folders:list', {})).folders);
    } catch {
      // What was shown stays.
    }
  }, []);

  useEffect(() => {
    void refreshFolders();
    return sessionsBus.subscribe(() => void refreshFolders());
  }, [refreshFolders]);

  return { folders, refreshFolders };
}
