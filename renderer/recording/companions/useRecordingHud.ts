import { useEffect } from 'react';
import { invoke } from '../../data/bridge';
import { useLatest } from '../recordingHooks';

const PUBLISH_MS = 100;

/** Shows the small window above all others while a recording runs, and keeps telling it how far it is. */
export function useRecordingHud(state: {
  recording: boolean;
  paused: boolean;
  elapsedSec: number;
  peak: () => number;
  autoStopSec: number;
  sessionId: string | null;
}): void {
  const latest = useLatest(state);
  const { recording } = state;
  useEffect(() => {
    if (!recording) return;
    const publish = () => {
      const { paused, elapsedSec, peak, autoStopSec, sessionId } = latest.current;
      invoke('hud:publishState', {
        active: true,
        paused,
        sessionId,
        title: 'Recording',
        elapsedSec,
        peak: Math.min(1, peak()),
        autoStopSec,
      }).catch(ignore);
    };
    invoke('hud:show', {}).catch(ignore);
    publish();
    const timer = window.setInterval(publish, PUBLISH_MS);
    return () => {
      window.clearInterval(timer);
      invoke('hud:hide', {}).catch(ignore);
    };
  }, [recording, latest]);
}

function ignore(): void {}
