/** What a session's cards were drawn from, and where in it each utterance stands. */
export interface CardSourceContext {
  kind: 'pdf' | 'recording' | 'text';
  secByUtterance: ReadonlyMap<string, number>;
  textByUtterance: ReadonlyMap<string, string>;
  /** Empty unless the session is a document. Pages are counted from 1. */
  pageByUtterance: ReadonlyMap<string, number>;
}

/** Where a card comes from: nothing, or one of these. */
export interface CardSource {
  pageNum?: number;
  seekSec?: number;
  sourceText?: string;
}

export function resolveCardSource(
  sources: string[] | undefined,
  { kind, secByUtterance, textByUtterance, pageByUtterance }: CardSourceContext,
): CardSource {
  if (!sources) return {};
  if (kind === 'text') {
    const texts = sources.map((id) => textByUtterance.get(id)?.trim()).filter(Boolean);
    return texts.length > 0 ? { sourceText: texts.join('\n\n') } : {};
  }
  if (kind === 'pdf') {
    const pageNum = firstKnown(pageByUtterance, sources);
    return pageNum === undefined ? {} : { pageNum };
  }
  const seekSec = firstKnown(secByUtterance, sources);
  return seekSec === undefined ? {} : { seekSec };
}

/** An utterance may have been cut away since the card was written. */
function firstKnown(places: ReadonlyMap<string, number>, ids: string[]): number | undefined {
  return ids.map((id) => places.get(id)).find((place) => place !== undefined);
}

/** Pictures and sounds of the two sides of a card, as paths in its session's folder. */
export interface CardMedia {
  frontImages?: string[];
  backImages?: string[];
  frontAudio?: string[];
  backAudio?: string[];
}

/** The fields of a card hold them one a line. */
export function cardMediaFromFields(fields: Record<string, string>): CardMedia {
  const media: CardMedia = {};
  for (const key of ['frontImages', 'backImages', 'frontAudio', 'backAudio'] as const) {
    const paths = (fields[key] ?? '').split('\n').filter(Boolean);
    if (paths.length > 0) media[key] = paths;
  }
  return media;
}
