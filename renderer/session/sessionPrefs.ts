import { readStored, writeStored } from '../data/storage';
import type { AudioSource } from './page';

const PREFIX = 'orbelo:session-pref:';

type PrefName = 'transcribeLang' | 'transcribeSource';

/** What was last chosen on this session's page; `fallback` when nothing readable is stored. */
export function readSessionPref<T>(sessionId: string, name: PrefName, fallback: T): T {
  try {
    return JSON.parse(readStored(keyOf(sessionId, name)) ?? '');
  } catch {
    return fallback;
  }
}

export function writeSessionPref(sessionId: string, name: PrefName, value: unknown): void {
  writeStored(keyOf(sessionId, name), JSON.stringify(value));
}

/** A choice of track only counts where there are two. */
export function resolveSource(wanted: AudioSource, available: AudioSource): AudioSource {
  return available === 'both' ? wanted : available;
}

function keyOf(sessionId: string, name: PrefName): string {
  return `${PREFIX}${sessionId}:${name}`;
}
