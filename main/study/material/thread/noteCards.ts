import { decodeCharacterReferences } from '../characterReferences';

/** The files that a text refers to, in the order of their first appearance. */
export interface MediaRefs {
  images: string[];
  audio: string[];
}

export interface DeckCard {
  front: string;
  back: string;
  note: string;
  frontMedia: MediaRefs;
  backMedia: MediaRefs;
}

type Field = { text: string } & MediaRefs;

const CLOZE = /\{\{c\d+::/;

/** The first field asks, the second answers, the others are notes; a text with gaps does both. */
export function noteToCard(fields: string[]): DeckCard {
  const cloze = fields.find((field) => CLOZE.test(field));
  const [question, answer, ...others] =
    cloze === undefined
      ? [fields[0] ?? '', fields[1] ?? '', ...fields.slice(2)]
      : [withGaps(cloze), withAnswers(cloze), ...fields.filter((field) => field !== cloze)];
  const front = readField(question);
  const back = readField(answer);
  const notes = others.map(readField);
  // A picture in a gap belongs to the question too.
  const frontMedia = cloze === undefined ? mediaOf([front]) : mediaOf([front, back]);
  return {
    front: front.text,
    back: back.text,
    note: notes
      .map(({ text }) => text)
      .filter(Boolean)
      .join('\n\n'),
    frontMedia,
    backMedia: mediaOf(cloze === undefined ? [back, ...notes] : [frontMedia, ...notes]),
  };
}

/** "{{c1::Oslo::capital}}" is "[capital]", and "[…]" without the hint. */
function withGaps(field: string): string {
  return replaceClozes(field, (_answer, hint) => `[${hint || '…'}]`);
}

function withAnswers(field: string): string {
  return replaceClozes(field, (answer) => answer);
}

/** A gap with no other inside it, which may run over several lines. */
const INNERMOST = /\{\{c\d+::((?:(?!\{\{c\d+::).)*?)\}\}/gs;
const DEEPEST = 8;

function replaceClozes(field: string, show: (answer: string, hint?: string) => string): string {
  let text = field;
  for (let depth = 0; depth < DEEPEST && CLOZE.test(text); depth++) {
    text = text.replace(INNERMOST, (_cloze, inside: string) => {
      const hintAt = inside.indexOf('::');
      return hintAt < 0 ? show(inside) : show(inside.slice(0, hintAt), inside.slice(hintAt + 2));
    });
  }
  return text;
}

const SOUND = /\[sound:([^\]]+)\]/g;
const IMAGE = /<img\b[^<>]*?\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s<>]+))[^<>]*>/gi;
const LINE_BREAK = /<br\b[^<>]*>|<\/?(?:p|div|li|tr|h[1-6])\b[^<>]*>/gi;

/** A field's HTML as plain text, with the media it shows. */
export function readField(html: string): Field {
  const images = new Set<string>();
  const audio = new Set<string>();
  const take = (names: Set<string>, name: string) => {
    const decoded = decodeCharacterReferences(name).trim();
    if (decoded) names.add(decoded);
    return ' ';
  };
  const text = html
    .replace(SOUND, (_tag, name: string) => take(audio, name))
    .replace(IMAGE, (_tag, ...[quoted, single, bare]: (string | undefined)[]) =>
      take(images, quoted ?? single ?? bare ?? ''),
    )
    .replace(LINE_BREAK, '\n')
    .replace(/<[^<>]*>/g, '');
  return { text: tidy(decodeCharacterReferences(text)), images: [...images], audio: [...audio] };
}

function tidy(text: string): string {
  return text
    .replace(/[ \t\f\v\u00a0]+/g, ' ')
    .replace(/ ?(\r?\n) ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

function mediaOf(refs: MediaRefs[]): MediaRefs {
  return {
    images: [...new Set(refs.flatMap(({ images }) => images))],
    audio: [...new Set(refs.flatMap(({ audio }) => audio))],
  };
}

export function mediaNames({ frontMedia, backMedia }: DeckCard): string[] {
  return [...frontMedia.images, ...frontMedia.audio, ...backMedia.images, ...backMedia.audio];
}
