import { type ComponentType, useSyncExternalStore } from 'react';
import { createStore } from '../data/createStore';
import type { View } from '../data/views';

type Page<Kind extends View['kind']> = ComponentType<{ view: View & { kind: Kind } }>;

/**
 * The page of each view, in a script of its own that is loaded when the page is first shown. A page is
 * told only what it is about; pages open each other through `useNavigate`.
 */
const PAGES: { [Kind in View['kind']]: () => Promise<Page<Kind>> } = {
  'new-recording': async () => (await import('../recording/NewRecordingPage')).NewRecordingPage,
  session: async () => {
    const { SessionPage } = await import('../session/SessionPage');
    return ({ view }) => <SessionPage sessionId={view.id} seekSec={view.seekSec} />;
  },
  folder: async () => {
    const { FolderBrowser } = await import('../folders/FolderBrowser');
    return ({ view: { id, favorites = false, inbox = false, root = false } }) => (
      <FolderBrowser folderId={id} favorites={favorites} inbox={inbox} root={root} />
    );
  },
  search: async () => {
    const { SearchPage } = await import('../search/SearchPage');
    return ({ view }) => <SearchPage initialQuery={view.initialQuery} />;
  },
  people: async () => (await import('../directory/PeoplePage')).PeoplePage,
  person: async () => {
    const { PersonDetailPage } = await import('../directory/PersonDetailPage');
    return ({ view }) => <PersonDetailPage personId={view.id} />;
  },
  organisations: () => directoryOf('organisation'),
  organisation: () => profileOf('organisation'),
  projects: () => directoryOf('project'),
  project: () => profileOf('project'),
  settings: async () => (await import('../settings/SettingsPage')).SettingsPage,
  'relation-types': async () => (await import('../directory/RelationTypesPage')).RelationTypesPage,
  'study-home': async () => (await import('../study/StudyHomeView')).StudyHomeView,
  'study-progress': async () => (await import('../study/StudyProgressView')).StudyProgressView,
};

async function directoryOf(kind: 'organisation' | 'project') {
  const { EntityDirectoryPage } = await import('../directory/EntityDirectoryPage');
  return () => <EntityDirectoryPage kind={kind} />;
}

async function profileOf(kind: 'organisation' | 'project') {
  const { EntityDetailPage } = await import('../directory/EntityDetailPage');
  return ({ view }: { view: { id: string } }) => <EntityDetailPage kind={kind} id={view.id} />;
}

type AnyPage = ComponentType<{ view: View }>;

const loaded = createStore<ReadonlyMap<View['kind'], AnyPage>>(new Map());

/** Undefined until it is loaded. */
export function usePage(kind: View['kind']): AnyPage | undefined {
  return useSyncExternalStore(loaded.subscribe, () => loaded.get().get(kind));
}

/** Also ahead of time. What failed can be tried again. */
export async function loadPage(kind: View['kind']): Promise<void> {
  if (loaded.get().has(kind)) return;
  // The table gives each kind the page for its own views.
  const page = (await PAGES[kind]()) as AnyPage;
  loaded.set(new Map(loaded.get()).set(kind, page));
}

/** Loads the other pages one by one, whenever the window has nothing to do, so that none has to be waited for. */
export function loadPagesAhead(): () => void {
  const kinds = Object.keys(PAGES) as View['kind'][];
  let waiting = 0;
  const loadNext = () => {
    waiting = requestIdleCallback(async () => {
      const kind = kinds.pop();
      if (!kind) return;
      await loadPage(kind).catch(() => {}); // whoever opens it is told
      loadNext();
    });
  };
  loadNext();
  return () => cancelIdleCallback(waiting);
}
