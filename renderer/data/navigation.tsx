import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import type { EntityKind } from '../../shared/relations';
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

const PlaceContext = createContext<Place | null>(null);
const MovesContext = createContext<Moves | null>(null);

/** Leads to the pages of the main window. The same object for ever, so that a move redraws nobody. */
export function useNavigate(): Moves {
  const moves = useContext(MovesContext);
  if (!moves) throw new Error('useNavigate used outside <NavigationProvider>');
  return moves;
}

/** Where the main window is: its space, its view, and the folder selected in the sidebar. */
export function usePlace() {
  const place = useContext(PlaceContext);
  if (!place) throw new Error('usePlace used outside <NavigationProvider>');
  const { space, history, selectedFolderId } = place;
  return { space, selectedFolderId, view: currentView(history), canGoBack: history.length > 1 };
}

/** Opens as the window was left. */
export function NavigationProvider({ children }: { children: ReactNode }) {
  const [place, setPlace] = useState(readPlace);
  const moves = useMemo(() => movesOn(setPlace), []);
  const { space, history } = place;
  useEffect(() => writeStoredHistory(space, history), [space, history]);
  return (
    <MovesContext value={moves}>
      <PlaceContext value={place}>{children}</PlaceContext>
    </MovesContext>
  );
}

export type Moves = ReturnType<typeof movesOn>;

function movesOn(setPlace: (change: (place: Place) => Place) => void) {
  const go = (next: (history: History) => History) =>
    setPlace((place) => ({ ...place, history: next(place.history) }));
  const selectFolder = (selectedFolderId: string | null) =>
    setPlace((place) => ({ ...place, selectedFolderId }));
  const open = (view: View) => go((history) => pushView(history, view));
  const openSpaceView = (flag: { root: true } | { favorites: true }) => {
    selectFolder(null);
    open({ kind: 'folder', id: null, ...flag });
  };
  return {
    /** Any view; the moves below are the short ways. */
    open,
    /** For a view whose subject is gone. */
    replaceView: (view: View) => go((history) => replaceView(history, view)),
    goBack: () => go(popView),

    openSession: (id: string, seekSec?: number) =>
      open({ kind: 'session', id, ...(seekSec !== undefined && { seekSec }) }),
    openFolder: (id: string) => {
      selectFolder(id);
      open({ kind: 'folder', id });
    },
    openEntity: (kind: EntityKind, id: string) => open({ kind, id }),
    openSettings: () => open({ kind: 'settings' }),
    openSettingsAt: (section: string) => open({ kind: 'settings', section }),
    openRoot: () => openSpaceView({ root: true }),
    openFavorites: () => openSpaceView({ favorites: true }),
    startRecording: () => open({ kind: 'new-recording' }),

    selectFolder,
    switchSpace: (next: Space) => {
      writeActiveSpace(next);
      setPlace(() => ({ space: next, history: spaceLanding(next), selectedFolderId: null }));
    },
  };
}

function readPlace(): Place {
  const space = readActiveSpace();
  const history = readStoredHistory(space) ?? spaceLanding(space);
  const view = currentView(history);
  return { space, history, selectedFolderId: view.kind === 'folder' ? view.id : null };
}
