import { createContext, useContext } from 'react';
import type { Recording, RecordingNotices } from './useRecordingControl';

export const RecordingContext = createContext<Recording | null>(null);
export const NoticesContext = createContext<RecordingNotices | null>(null);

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
