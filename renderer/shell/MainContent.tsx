import type { FolderWire } from '../../shared/records';
import type { ProductMode, Space } from '../../shared/session';
import type { Settings, UiLanguage } from '../../shared/settings';
import { sessionsBus } from '../data/sessionsBus';
import type { ThemeControls } from '../data/useTheme';
import { openEntity, type View } from '../data/views';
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

export interface MainContentProps {
  view: View;
  space: Space;
  settings: Settings;
  activeFolder: FolderWire | null;
  /** Those of the active space. */
  folders: FolderWire[];
  setView: (view: View) => void;
  replaceView: (view: View) => void;
  openFolder: (id: string) => void;
  themeControls: ThemeControls;
  updateUiLanguage: (language: UiLanguage) => void;
  updateProductMode: (mode: ProductMode) => void;
}

/** The page of a view. Pages open each other only through the callbacks given here. */
export function MainContent({
  view,
  space,
  settings,
  activeFolder,
  folders,
  setView,
  replaceView,
  openFolder,
  themeControls,
  updateUiLanguage,
  updateProductMode,
}: MainContentProps) {
  const openSession = (id: string, seekSec?: number) =>
    setView({ kind: 'session', id, ...(seekSec !== undefined && { seekSec }) });
  const openSettings = () => setView({ kind: 'settings' });
  const startRecording = () => setView({ kind: 'new-recording' });

  switch (view.kind) {
    case 'new-recording':
      return (
        <NewRecordingPage
          settings={settings}
          activeFolder={activeFolder}
          onSessionStarted={openSession}
        />
      );
    case 'people':
      return <PeoplePage onOpenPerson={(id) => setView({ kind: 'person', id })} />;
    case 'person':
      return (
        <PersonDetailPage
          personId={view.id}
          onBack={() => setView({ kind: 'people' })}
          onOpenSession={openSession}
        />
      );
    case 'organisations':
    case 'projects': {
      const kind = view.kind === 'organisations' ? 'organisation' : 'project';
      return <EntityDirectoryPage kind={kind} onOpen={(id) => setView({ kind, id })} />;
    }
    case 'organisation':
    case 'project':
      return (
        <EntityDetailPage
          kind={view.kind}
          id={view.id}
          onBack={() =>
            setView({ kind: view.kind === 'organisation' ? 'organisations' : 'projects' })
          }
          onOpenSession={openSession}
        />
      );
    case 'search':
      return (
        <SearchPage initialQuery={view.initialQuery} space={space} onOpenSession={openSession} />
      );
    case 'settings':
      return (
        <SettingsPage
          themeControls={themeControls}
          uiLanguage={settings.uiLanguage ?? 'en'}
          onUiLanguageChange={updateUiLanguage}
          productMode={settings.productMode ?? 'both'}
          onProductModeChange={updateProductMode}
          onOpenRelationTypes={() => setView({ kind: 'relation-types' })}
        />
      );
    case 'relation-types':
      return <RelationTypesPage onBack={openSettings} />;
    case 'study-progress':
      return <StudyProgressView />;
    case 'study-home':
      return (
        <StudyHomeView courses={folders} onOpenCourse={openFolder} onRecordAudio={startRecording} />
      );
    case 'folder':
      return (
        <FolderBrowser
          folder={folders.find((folder) => folder.id === view.id) ?? null}
          favorites={view.favorites === true}
          inbox={view.inbox === true}
          root={view.root === true}
          space={space}
          allFolders={folders}
          onOpenSession={openSession}
          onOpenFolder={openFolder}
          onNewRecording={startRecording}
        />
      );
    case 'session':
      return (
        <SessionPage
          sessionId={view.id}
          seekSec={view.seekSec}
          settings={settings}
          onDeleted={() => {
            sessionsBus.emit();
            replaceView({ kind: 'new-recording' });
          }}
          onOpenSession={openSession}
          onOpenPerson={(id) => setView({ kind: 'person', id })}
          onOpenEntity={openEntity(setView)}
          onOpenSettings={openSettings}
          onOpenFolder={openFolder}
        />
      );
  }
}
