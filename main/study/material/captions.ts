import { decodeCharacterReferences } from './characterReferences';
import type { Passage } from './studySessions';

const DEFAULT_MS = 2000;
const SHORTEST_SEC = 0.5;
/** A longer silence begins a new passage. */
const LONGEST_GAP_SEC = 4;
const LONGEST_GROUP = 400;

export interface CaptionTrack {
  baseUrl?: string;
  languageCode?: string;
  /** "asr" when a machine has listened. */
  kind?: string;
}

/**
 * What people wrote is better than what a machine heard; within each the user's languages count in
 * their order.
 */
export function pickTrack(
  tracks: CaptionTrack[],
  preferredLangs: string[],
): CaptionTrack | undefined {
  const usable = tracks.filter(({ baseUrl }) => baseUrl);
  const manual = usable.filter(({ kind }) => kind !== 'asr');
  const automatic = usable.filter(({ kind }) => kind === 'asr');
  for (const group of [manual, automatic]) {
    for (const language of preferredLangs.map(withoutRegion)) {
      const match = group.find(({ languageCode = '' }) => withoutRegion(languageCode) === language);
      if (match) return match;
    }
  }
  return manual[0] ?? automatic[0];
}

/** "en" for "en-GB". */
function withoutRegion(code: string): string {
  return code.toLowerCase().split('-', 1)[0]!;
}

/** Reads a caption file: JSON, or the XML that some tracks come as. */
export function parseCaptions(body: string): Passage[] {
  if (/^\s*<(?:!doctype )?html/i.test(body)) throw new Error('a web page in place of captions');
  return body.trimStart().startsWith('{') ? parseJson3(body) : parseTimedtextXml(body);
}

/** Anything may be missing, or be something else. */
interface Json3 {
  events?: ({ tStartMs?: unknown; dDurationMs?: unknown; segs?: Segment[] | null } | null)[] | null;
}
type Segment = { utf8?: string } | null;

function parseJson3(body: string): Passage[] {
  const { events }: Json3 = JSON.parse(body);
  return (events ?? []).flatMap((event) => {
    const { tStartMs, dDurationMs, segs } = event ?? {};
    if (typeof tStartMs !== 'number') return [];
    const text = (segs ?? []).map((segment) => segment?.utf8 ?? '').join('');
    return toPassage(tStartMs, typeof dDurationMs === 'number' ? dDurationMs : undefined, text);
  });
}

function parseTimedtextXml(xml: string): Passage[] {
  return [...xml.matchAll(/<p\b([^>]*)>(.*?)<\/p>/gs)].flatMap(([, attributes, content]) => {
    const start = /\bt="(\d+)"/.exec(attributes!)?.[1];
    const duration = /\bd="(\d+)"/.exec(attributes!)?.[1];
    if (!start) return [];
    return toPassage(
      Number(start),
      duration ? Number(duration) : undefined,
      content!.replace(/<[^>]*>/g, ' '),
    );
  });
}

/** None for a line without words. */
function toPassage(startMs: number, durationMs = DEFAULT_MS, raw: string): Passage[] {
  const text = decodeCharacterReferences(raw).replace(/\s+/g, ' ').trim();
  const startSec = startMs / 1000;
  const endSec = startSec + Math.max(SHORTEST_SEC, durationMs / 1000);
  return text ? [{ startSec, endSec, text }] : [];
}

/** Captions come in halves of sentences: what follows closely is joined. */
export function groupCaptions(captions: Passage[]): Passage[] {
  const groups: Passage[] = [];
  let lastEndSec = 0;
  for (const caption of captions) {
    const group = groups.at(-1);
    const isClose = caption.startSec - lastEndSec <= LONGEST_GAP_SEC;
    if (group && isClose && group.text.length + 1 + caption.text.length <= LONGEST_GROUP) {
      group.text += ` ${caption.text}`;
      group.endSec = caption.endSec;
    } else {
      groups.push({ ...caption });
    }
    lastEndSec = caption.endSec;
  }
  return groups;
}
