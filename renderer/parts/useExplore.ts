import { useState } from 'react';
import { invoke } from '../data/bridge';
import { useAiStatus } from './AiStatus';

const MOST_TEXT = 2048;

/** Has the language model say more about something that came up in a session. */
export function useExplore(sessionId: string | undefined) {
  const { requireAi, reportError } = useAiStatus();
  const [answer, setAnswer] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);
  const explore = async (about: string, kind: 'question' | 'topic') => {
    if (!sessionId || !(await requireAi())) return;
    setIsBusy(true);
    setFailure(null);
    try {
      const text = about.slice(0, MOST_TEXT);
      setAnswer((await invoke('study:exploreItem', { sessionId, text, kind })).answer);
    } catch (error) {
      if (!reportError(error)) setFailure(error);
    }
    setIsBusy(false);
  };
  return { answer, isBusy, failure, explore };
}
