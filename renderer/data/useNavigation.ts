import { useEffect, useMemo, useState } from 'react';
import type { Space } from '../../shared/session';
import { readActiveSpace, writeActiveSpace } from './space';
import {
  currentView,
  type History,
  popView,
  pushView,
  readStoredHistory,
  replaceView,
  spaceLanding,
  type View,
  writeStoredHistory,
} from './views';

interface Place {
  space: Space;
  history: History;
  /** Stays selected while a session of the folder is on screen; new recordings go there. */
  selectedFolderId: string | null;
}

/** Where the window is: its space, and the views that led here. Opens as it was left. */
export function useNavigation() {
  const [place, setPlace] = useState(readPlace);
  const { space, history, selectedFolderId } = place;

  useEffect(() => writeStoredHistory(space, history), [space, history]);

  const moves = useMemo(() => {
    const go = (next: (history: History) => History) =>
      setPlace((place) => ({ ...place, history: next(place.history) }));
    const select = (selectedFolderId: string | null) =>
      setPlace((place) => ({ ...place, selectedFolderId }));
    const setView = (view: View) => go((history) => pushView(history, view));
    const openSpaceView = (flag: { root: true } | { favorites: true }) => {
      select(null);
      setView({ kind: 'folder', id: null, ...flag });
    };
    return {
      setView,
      goBack: () => go(popView),
      replaceView: (view: View) => go((history) => replaceView(history, view)),
      selectFolder: select,
      openFolder: (id: string) => {
        select(id);
        setView({ kind: 'folder', id });
      },
      openRoot: () => openSpaceView({ root: true }),
      openFavorites: () => openSpaceView({ favorites: true }),
      openSettings: () => setView({ kind: 'settings' }),
      openSession: (id: string) => setView({ kind: 'session', id }),
      startRecording: () => setView({ kind: 'new-recording' }),
      switchSpace: (next: Space) => {
        writeActiveSpace(next);
        setPlace({ space: next, history: spaceLanding(next), selectedFolderId: null });
      },
    };
  }, []);

  return {
    space,
    selectedFolderId,
    view: currentView(history),
    canGoBack: history.length > 1,
    ...moves,
  };
}

export type Navigation = ReturnType<typeof useNavigation>;

function readPlace(): Place {
  const space = readActiveSpace();
  const history = readStoredHistory(space) ?? spaceLanding(space);
  const view = currentView(history);
  return { space, history, selectedFolderId: view.kind === 'folder' ? view.id : null };
}
