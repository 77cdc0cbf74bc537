import { useTranslation } from 'react-i18next';
import type { FolderWire } from '../../shared/records';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { folderChainFor, manualFolders } from '../data/folders';
import { formatElapsed } from '../data/format';
import { lensName, useLenses } from '../data/lenses';
import { useNavigate, usePlace } from '../data/navigation';
import { nothing, sessionsBus } from '../data/sessionsBus';
import { rereadSettings, useSettings } from '../data/settings';
import { useSelectedFolder, useSpaceFolders } from '../data/useFolders';
import { useLoaded } from '../data/useLoaded';
import { cn } from '../ui/cn';
import { useRecording } from './context';
import styles from './NewRecordingPage.module.css';
import { PermissionsPanel } from './panel/PermissionsPanel';
import { RecordingPanel } from './panel/RecordingPanel';

/** Where a recording begins. In a manual folder it is filed there before its session opens. */
export function NewRecordingPage() {
  const { t } = useTranslation();
  const { recording, paused, elapsedSec } = useRecording();
  const settings = useSettings();
  // The main process keeps the choices of a recording, which the next one begins with.
  const choices = useLoaded('settings', () => rereadSettings().then(() => true), nothing);
  const { space } = usePlace();
  const folders = useSpaceFolders();
  const lenses = useLenses();
  const activeFolder = useSelectedFolder();
  const { openSession } = useNavigate();
  const target = activeFolder?.kind === 'manual' ? activeFolder : null;
  const lensId =
    lensOfFolder(target, folders) ?? settings.recordingDefaultLensId ?? LENS_OF_SPACE[space];

  const fileAndOpen = async (sessionId: string, isAwaited = true) => {
    if (target) {
      try {
        await invoke('folders:addSession', { folderId: target.id, sessionId });
      } catch {
        // The session is there all the same, unfiled.
      }
    }
    sessionsBus.emit(sessionId);
    if (isAwaited) openSession(sessionId);
  };

  return (
    <div className={cn('page', styles.page)}>
      {target && !recording ? (
        <>
          <h1>
            {t('nav.newRecordingIn')} <span className="target-folder">{target.name}</span>
          </h1>
          <p className="dateline">{t('nav.newRecordingHintFolder')}</p>
        </>
      ) : (
        <h1 className={styles.title}>
          {t('recording.title')}
          {recording && (
            <span className={cn(styles.elapsed, paused && styles.paused)}>
              {paused ? t('recording.paused') : formatElapsed(elapsedSec)}
            </span>
          )}
        </h1>
      )}
      {(choices.value || choices.error) && (
        <RecordingPanel
          settings={settings}
          extractLensLabel={lensName(lensId, lenses, t)}
          onSessionStarted={fileAndOpen}
          youtubeCourse={target?.space === 'study' ? target : null}
        />
      )}
      <PermissionsPanel />
    </div>
  );
}

const LENS_OF_SPACE: Record<Space, string> = {
  business: 'meetings',
  study: 'student',
  legal: 'legal',
};

/** Folders hand their lens down to those below them. */
function lensOfFolder(folder: FolderWire | null, folders: FolderWire[]): string | undefined {
  const chain = folder ? folderChainFor(folder.id, folders) : [];
  return chain
    .map((crumb) => manualFolders(folders).find(({ id }) => id === crumb.id)?.defaultLensId)
    .findLast(Boolean);
}
