import { useEffect, useState } from 'react';
import { useRecording } from '../recording/context';

/** Records on in a session that has ended. What stands in the way is told while it does. */
export function useContinueRecording(sessionId: string): {
  trigger: () => Promise<void>;
  error: string | null;
} {
  const { recording, continueRecording, startError, micError } = useRecording();
  const [hasFailed, setHasFailed] = useState(false);
  useEffect(() => {
    if (recording) setHasFailed(false);
  }, [recording]);
  return {
    async trigger() {
      if (!recording) setHasFailed((await continueRecording(sessionId)) === null);
    },
    error: hasFailed ? (startError ?? micError) : null,
  };
}
