import type { Transcript, Utterance } from '../../../shared/sessionFiles';

export interface StartingPoint {
  /** On the axis that joins the tracks, the microphone first. */
  startSec: number;
  /** What an earlier run has done. */
  kept: Utterance[];
  /** Text that was written while recording, and stays readable until the run has passed it. */
  live: Utterance[];
  /** False keeps a finished transcript whole until the new one is ready. */
  savesCheckpoints: boolean;
}

/** Other tracks than last time have another length together. */
const SAME_LENGTH_SEC = 1;

export function startingPoint(stored: Transcript | null, totalSec: number): StartingPoint {
  const utterances = stored?.utterances ?? [];
  const progress = stored?.progress;
  const hasLive = utterances.some(({ kind }) => kind === 'live');
  const live = hasLive ? utterances.filter(({ kind }) => kind !== 'final') : [];
  const kept = hasLive ? utterances.filter(({ kind }) => kind === 'final') : utterances;
  const savesCheckpoints = !stored || hasLive || progress !== undefined;

  const isSameSound = progress && Math.abs(progress.totalSec - totalSec) <= SAME_LENGTH_SEC;
  const goesOn = isSameSound && (!hasLive || kept.length > 0);
  if (!goesOn) return { startSec: 0, kept: [], live, savesCheckpoints };
  return { startSec: progress.doneSec, kept, live, savesCheckpoints };
}
