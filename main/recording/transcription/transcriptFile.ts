import { join } from 'node:path';
import { z } from 'zod';
import { parseJson, type Speaker, Transcript } from '../../../shared/sessionFiles';
import { atomicWriteFile, inTurn, readText } from '../../core/files';
import { sessionDir } from '../../store/foundations';
import type { Track } from '../../store/sessionFolder';

export const SPEAKER_OF: Record<Track, Speaker> = {
  mic: { id: 'spk_self', label: 'You' },
  system: { id: 'spk_others', label: 'Others' },
};

export function transcriptPath(sessionId: string): string {
  return join(sessionDir(sessionId), 'transcript.json');
}

/** Null when the session has none yet. */
export async function readTranscript(sessionId: string): Promise<Transcript | null> {
  const path = transcriptPath(sessionId);
  const text = await readText(path);
  if (text === null) return null;
  try {
    return parse(text);
  } catch (error) {
    const end = endOfFirstValue(text);
    if (end === text.length) throw error;
    const transcript = parse(text.slice(0, end));
    await inTurn(path, () => cutOffRest(path));
    return transcript;
  }
}

/** Anything may have been written since the file was read. */
async function cutOffRest(path: string): Promise<void> {
  const text = (await readText(path)) ?? '';
  const end = endOfFirstValue(text);
  if (end < text.length) await atomicWriteFile(path, text.slice(0, end));
}

function parse(text: string): Transcript {
  return parseJson('transcript.json', StoredTranscript, text);
}

const OldProgress = z.object({
  doneChunks: z.number(),
  totalChunks: z.number().default(0),
  chunkSeconds: z.number().default(5),
});

/** Earlier versions counted chunks where there are seconds today. */
const StoredTranscript = z.preprocess((value) => {
  const old = OldProgress.safeParse((value as { progress?: unknown } | null)?.progress);
  if (!old.success) return value;
  const { doneChunks, totalChunks, chunkSeconds } = old.data;
  const progress = { doneSec: doneChunks * chunkSeconds, totalSec: totalChunks * chunkSeconds };
  return { ...(value as object), progress };
}, Transcript);

/** Writers of earlier versions could leave the end of a longer file behind the new one. */
function endOfFirstValue(text: string): number {
  let depth = 0;
  let isInString = false;
  for (let i = 0; i < text.length; i++) {
    const char = text[i];
    if (isInString) {
      if (char === '\\') i++;
      else if (char === '"') isInString = false;
    } else if (char === '"') isInString = true;
    else if (char === '{' || char === '[') depth++;
    else if (char === '}' || char === ']') {
      depth--;
      if (depth === 0) return i + 1;
    }
  }
  return text.length;
}
