import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { readText } from '../core/files';
import { sessionDir } from '../store/foundations';
import { statOf } from '../store/keptFiles';
import { utterancesOf } from './sourceTimes';

/** What a session's cards were drawn from, and where in it each utterance stands. */
export interface CardSourceContext {
  kind: 'pdf' | 'recording' | 'text';
  secByUtterance: Map<string, number>;
  textByUtterance: Map<string, string>;
  /** Empty unless the session is a document. Pages are counted from 1. */
  pageByUtterance: Map<string, number>;
}

/** Where a card comes from: nothing, or one of these. */
export interface CardSource {
  pageNum?: number;
  seekSec?: number;
  sourceText?: string;
}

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

export function resolveCardSource(
  sources: string[] | undefined,
  context: CardSourceContext,
): CardSource {
  const ids = sources ?? [];
  if (context.kind === 'text') {
    const texts = ids.map((id) => context.textByUtterance.get(id)?.trim()).filter(Boolean);
    return texts.length > 0 ? { sourceText: texts.join('\n\n') } : {};
  }
  const [places, field] =
    context.kind === 'pdf'
      ? ([context.pageByUtterance, 'pageNum'] as const)
      : ([context.secByUtterance, 'seekSec'] as const);
  const first = ids.find((id) => places.has(id));
  return first === undefined ? {} : { [field]: places.get(first) };
}

async function hasMedia(sessionFolder: string): Promise<boolean> {
  if (await statOf(join(sessionFolder, 'video', 'manifest.json'))) return true;
  for (const media of ['mic', 'system', 'screenshots']) {
    const names = await readdir(join(sessionFolder, media)).catch(() => []);
    if (names.length > 0) return true;
  }
  return false;
}
