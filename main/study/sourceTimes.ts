import { join } from 'node:path';
import { Transcript } from '../../shared/sessionFiles';
import { readJson, sessionDir } from '../store/foundations';

/** When each utterance of a session begins, by its id. Empty when there is no transcript to read. */
export async function utteranceSecMap(sessionId: string): Promise<Map<string, number>> {
  const read = await readJson(join(sessionDir(sessionId), 'transcript.json'), Transcript).catch(
    () => null,
  );
  const utterances = read?.state === 'ok' ? read.value.utterances : [];
  return new Map(utterances.map(({ id, startSec }) => [id, startSec]));
}

export function firstSourceSec(
  seconds: Map<string, number>,
  sources: string[] = [],
): number | undefined {
  return sources.map((id) => seconds.get(id)).find((second) => second !== undefined);
}
