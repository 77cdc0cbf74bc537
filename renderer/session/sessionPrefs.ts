import { readStored, writeStored } from '../data/storage';
import type { AudioSource } from './page';

const PREFIX = 'orbelo:session-pref:';

type PrefName = 'transcribeLang' | 'transcribeSource';

/** What was last chosen on this session's page; `fallback` when nothing that can be chosen is stored. */
export function readSessionPref<T extends string>(
  sessionId: string,
  name: PrefName,
  choices: readonly T[],
  fallback: T,
): T {
  try {
    const stored: unknown = JSON.parse(readStored(keyOf(sessionId, name)) ?? '');
    return choices.find((choice) => choice === stored) ?? fallback;
  } catch {
    return fallback;
  }
}

export function writeSessionPref(sessionId: string, name: PrefName, value: string): void {
  writeStored(keyOf(sessionId, name), JSON.stringify(value));
}

/** A choice of track only counts where there are two. */
export function resolveSource(wanted: AudioSource, available: AudioSource): AudioSource {
  return available === 'both' ? wanted : available;
}

function keyOf(sessionId: string, name: PrefName): string {
  return `${PREFIX}${sessionId}:${name}`;
}
