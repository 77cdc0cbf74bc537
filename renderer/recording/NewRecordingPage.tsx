import { useTranslation } from 'react-i18next';
import type { FolderWire } from '../../shared/records';
import type { Settings } from '../../shared/settings';
import { invoke } from '../data/bridge';
import { sessionsBus } from '../data/sessionsBus';
import { NewRecordingView } from './NewRecordingView';

/** Where a recording begins. In a manual folder it is filed there before its session opens. */
export function NewRecordingPage({
  settings,
  activeFolder,
  onSessionStarted,
}: {
  settings: Settings;
  activeFolder: FolderWire | null;
  onSessionStarted: (sessionId: string) => void;
}) {
  const { t } = useTranslation();
  const target = activeFolder?.kind === 'manual' ? activeFolder : null;

  const fileAndOpen = async (sessionId: string) => {
    if (target) {
      try {
        await invoke('folders:addSession', { folderId: target.id, sessionId });
        sessionsBus.emit();
      } catch {
        // The session is there all the same, unfiled.
      }
    }
    onSessionStarted(sessionId);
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
