import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { sessionsBus } from '../data/sessionsBus';
import { useSettings } from '../data/settings';
import { useSelectedFolder } from '../data/useFolders';
import { NewRecordingView } from './NewRecordingView';

/** Where a recording begins. In a manual folder it is filed there before its session opens. */
export function NewRecordingPage() {
  const { t } = useTranslation();
  const settings = useSettings();
  const activeFolder = useSelectedFolder();
  const { openSession } = useNavigate();
  const target = activeFolder?.kind === 'manual' ? activeFolder : null;

  const fileAndOpen = async (sessionId: string) => {
    if (target) {
      try {
        await invoke('folders:addSession', { folderId: target.id, sessionId });
        sessionsBus.emit(sessionId);
      } catch {
        // The session is there all the same, unfiled.
      }
    }
    openSession(sessionId);
  };

  return (
    <div className="page">
      <h1>
        {target ? (
          <>
            {t('nav.newRecordingIn')} <span className="target-folder">{target.name}</span>
          </>
        ) : (
          t('nav.newRecording')
        )}
      </h1>
      <p className="dateline">
        {t(target ? 'nav.newRecordingHintFolder' : 'nav.newRecordingHint')}
      </p>
      <NewRecordingView
        settings={settings}
        activeFolder={activeFolder}
        onSessionStarted={fileAndOpen}
      />
    </div>
  );
}
