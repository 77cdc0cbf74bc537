import { createContext, type ReactNode, useContext } from 'react';
import { type Recording, type RecordingNotices, useRecordingControl } from './useRecordingControl';

const RecordingContext = createContext<Recording | null>(null);
const NoticesContext = createContext<RecordingNotices | null>(null);

/** Holds the one live recording for everything in the main window. */
export function RecordingProvider({ children }: { children: ReactNode }) {
  const { recording, notices } = useRecordingControl();
  return (
    <RecordingContext value={recording}>
      <NoticesContext value={notices}>{children}</NoticesContext>
    </RecordingContext>
  );
}

export function useRecording(): Recording {
  const recording = useContext(RecordingContext);
  if (!recording) throw new Error('useRecording used outside <RecordingProvider>');
  return recording;
}

export function useRecordingNotices(): RecordingNotices {
  const notices = useContext(NoticesContext);
  if (!notices) throw new Error('useRecordingNotices used outside <RecordingProvider>');
  return notices;
}
