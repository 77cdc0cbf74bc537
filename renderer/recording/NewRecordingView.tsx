import type { FolderWire } from '../../shared/records';
import type { Settings } from '../../shared/settings';

export interface NewRecordingViewProps {
  settings: Settings;
  activeFolder: FolderWire | null;
  /** Files the new session in the folder, then opens its page. */
  onSessionStarted: (sessionId: string) => void;
}

/** Where a recording is started and stopped. */
export function NewRecordingView(_props: NewRecordingViewProps) {
  return null;
}
