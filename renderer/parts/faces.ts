import type { EntityKind } from '../../shared/relations';

const INKS = [
  '#8a5a3b',
  '#3f6f80',
  '#7a5570',
  '#5f6b3f',
  '#4e5f8c',
  '#94604f',
  '#3d7462',
  '#7d6532',
  '#6a5a86',
  '#8b4f5c',
] as const;

/** The colour of whoever has no picture: a name has the same one everywhere. */
export function inkOf(name: string): string {
  const sum = [...name].reduce((sum, letter) => (sum * 7 + letter.codePointAt(0)!) % 997, 3);
  return INKS[sum % INKS.length]!;
}

/** The classes of `marks.css` that tell kinds of record apart. */
export const KIND_HUE: Record<EntityKind, string> = {
  person: 'hue-sky',
  organisation: 'hue-amber',
  project: 'hue-emerald',
};

/** Of the first and the last word, or the first two letters of an only one. */
export function initialsOf(name: string): string {
  const words = name.split(/\s+/).filter(Boolean);
  const [first = '?'] = words;
  const letters =
    words.length > 1 ? [first, words.at(-1) ?? ''].map((word) => [...word][0]) : [...first];
  return letters.slice(0, 2).join('').toUpperCase();
}

/** For the smallest faces. */
export function initialOf(name: string): string {
  return ([...name.trim()][0] ?? '?').toUpperCase();
}
