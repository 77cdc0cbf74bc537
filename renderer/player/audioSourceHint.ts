import { readStored, writeStored } from '../data/storage';

const AUDIO_SOURCE_HINT_KEY = 'orbelo.review.audioSourceHint';
const MAX_SHOWS = 3;

/** Counts one more show of the hint; false when it was shown often enough, or the user knows. */
export function mayShowHint(): boolean {
  const stored = readStored(AUDIO_SOURCE_HINT_KEY);
  const shows = Number(stored) || 0;
  if (stored === 'done' || shows >= MAX_SHOWS) return false;
  writeStored(AUDIO_SOURCE_HINT_KEY, String(shows + 1));
  return true;
}

export function retireHint(): void {
  writeStored(AUDIO_SOURCE_HINT_KEY, 'done');
}
