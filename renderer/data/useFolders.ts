import { useMemo } from 'react';
import type { FolderWire } from '../../shared/records';
import { invoke } from './bridge';
import { useStore } from './createStore';
import { createLoadedStore } from './loadedStore';
import { usePlace } from './navigation';
import { anySession } from './sessionsBus';

const folders = createLoadedStore(
  async (): Promise<FolderWire[]> => (await invoke('folders:list', {})).folders,
  anySession,
);

/** The folders of every space, read again whenever sessions change; null until the first answer. */
export function useFolders() {
  return { folders: useStore(folders), refreshFolders: folders.read };
}

/** The folders of the space on screen, none until they are known. */
export function useSpaceFolders(): FolderWire[] {
  const { space } = usePlace();
  const all = useStore(folders);
  return useMemo(() => all?.filter((folder) => folder.space === space) ?? [], [all, space]);
}

/** The folder selected in the sidebar: new recordings go there. */
export function useSelectedFolder(): FolderWire | null {
  const { selectedFolderId } = usePlace();
  return useSpaceFolders().find((folder) => folder.id === selectedFolderId) ?? null;
}
