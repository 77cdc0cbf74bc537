import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { CardSourceContext } from '../../shared/cardSources';
import { readText } from '../core/files';
import { sessionDir } from '../store/foundations';
import { statOf } from '../store/keptFiles';
import { utterancesOf } from './sourceTimes';

export async function cardSourceContext(sessionId: string): Promise<CardSourceContext> {
  const folder = sessionDir(sessionId);
  const [utterances, pages] = await Promise.all([
    utterancesOf(sessionId),
    readUtterancePages(folder),
  ]);
  return {
    kind: pages ? 'pdf' : (await hasMedia(folder)) ? 'recording' : 'text',
    secByUtterance: new Map(utterances.map(({ id, startSec }) => [id, startSec])),
    textByUtterance: new Map(utterances.map(({ id, text }) => [id, text])),
    pageByUtterance: pages ?? new Map(),
  };
}

/** Null when the session is no document: it has no `document.json`, or one that is no JSON. */
export async function readUtterancePages(
  sessionFolder: string,
): Promise<Map<string, number> | null> {
  let document: { utterancePage?: unknown } | null;
  try {
    const text = await readText(join(sessionFolder, 'document.json'));
    if (text === null) return null;
    document = JSON.parse(text);
  } catch {
    return null;
  }
  const pages = Object.entries(document?.utterancePage ?? {});
  return new Map(pages.filter((entry): entry is [string, number] => typeof entry[1] === 'number'));
}

async function hasMedia(sessionFolder: string): Promise<boolean> {
  if (await statOf(join(sessionFolder, 'video', 'manifest.json'))) return true;
  for (const media of ['mic', 'system', 'screenshots']) {
    const names = await readdir(join(sessionFolder, media)).catch(() => []);
    if (names.length > 0) return true;
  }
  return false;
}
