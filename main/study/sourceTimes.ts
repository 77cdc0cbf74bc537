import { join } from 'node:path';
import { Transcript, type Utterance } from '../../shared/sessionFiles';
import { readJson, sessionDir } from '../store/foundations';

/** None when there is no transcript to read. */
export async function utterancesOf(sessionId: string): Promise<Utterance[]> {
  const path = join(sessionDir(sessionId), 'transcript.json');
  const read = await readJson(path, Transcript).catch(() => null);
  return read?.state === 'ok' ? read.value.utterances : [];
}

/** When each utterance of a session begins, by its id. */
export async function utteranceSecMap(sessionId: string): Promise<Map<string, number>> {
  return new Map((await utterancesOf(sessionId)).map(({ id, startSec }) => [id, startSec]));
}

export function firstSourceSec(
  seconds: Map<string, number>,
  sources: string[] = [],
): number | undefined {
  return sources.map((id) => seconds.get(id)).find((second) => second !== undefined);
}
