import { useEffect } from 'react';
import { invoke, subscribe } from '../../data/bridge';
import { handleCommand } from './commands';
import { endRun } from './run';

/** The hidden window that takes the pictures and the video of a recording. It shows nothing. */
export function Capture() {
  useEffect(() => {
    const unsubscribe = subscribe('capture:command', handleCommand);
    // The main process holds its commands back until somebody can hear them.
    invoke('capture:ready', {}).catch(() => {});
    return () => {
      unsubscribe();
      endRun();
    };
  }, []);
  return null;
}
