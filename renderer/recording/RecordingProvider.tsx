import type { ReactNode } from 'react';
import { Companions } from './companions/Companions';
import { NoticesContext, RecordingContext } from './context';
import { useRecordingControl } from './useRecordingControl';

/** Holds the one live recording for everything in the main window. */
export function RecordingProvider({ children }: { children: ReactNode }) {
  const { recording, notices } = useRecordingControl();
  return (
    <RecordingContext value={recording}>
      <NoticesContext value={notices}>
        {children}
        <Companions />
      </NoticesContext>
    </RecordingContext>
  );
}
