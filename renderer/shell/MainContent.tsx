import type { View } from '../data/views';
import { EntityDirectoryPage, PeoplePage } from '../directory/DirectoryPage';
import { EntityDetailPage, PersonDetailPage } from '../directory/ProfilePage';
import { RelationTypesPage } from '../directory/RelationTypesPage';
import { FolderBrowser } from '../folders/FolderBrowser';
import { NewRecordingPage } from '../recording/NewRecordingPage';
import { SearchPage } from '../search/SearchPage';
import { SessionPage } from '../session/SessionPage';
import { SettingsPage } from '../settings/SettingsPage';
import { StudyHomeView } from '../study/StudyHomeView';
import { StudyProgressView } from '../study/StudyProgressView';

/** The page of a view. It is told only what it is about; pages open each other through `useNavigate`. */
export function MainContent({ view }: { view: View }) {
  switch (view.kind) {
    case 'new-recording':
      return <NewRecordingPage />;
    case 'people':
      return <PeoplePage />;
    case 'person':
      return <PersonDetailPage personId={view.id} />;
    case 'organisations':
      return <EntityDirectoryPage kind="organisation" />;
    case 'projects':
      return <EntityDirectoryPage kind="project" />;
    case 'organisation':
    case 'project':
      return <EntityDetailPage kind={view.kind} id={view.id} />;
    case 'search':
      return <SearchPage initialQuery={view.initialQuery} />;
    case 'settings':
      return <SettingsPage />;
    case 'relation-types':
      return <RelationTypesPage />;
    case 'study-progress':
      return <StudyProgressView />;
    case 'study-home':
      return <StudyHomeView />;
    case 'folder':
      return (
        <FolderBrowser
          folderId={view.id}
          favorites={view.favorites === true}
          inbox={view.inbox === true}
          root={view.root === true}
        />
      );
    case 'session':
      return <SessionPage sessionId={view.id} seekSec={view.seekSec} />;
  }
}
