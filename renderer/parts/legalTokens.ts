import type { TFunction } from 'i18next';

// A legal artifact tells some things by a word from a fixed list: a fact's kind, a document's status.
// Language models write those words, so there may be others.

/** The words of each list, in the order in which they are shown. */
export const LEGAL_TOKENS = {
  factKind: ['fact', 'claim', 'unclear'],
  devKind: ['new', 'clarified', 'conflict', 'unresolved'],
  timelineStatus: ['documented', 'unverified'],
  docStatus: ['received', 'referenced', 'obtain', 'verify'],
  deadlineKind: ['explicit', 'potential', 'internal', 'clarify'],
  actorRole: [
    'client',
    'counterparty',
    'witness',
    'advisor',
    'decision_maker',
    'organization',
    'public_body',
    'other',
  ],
} as const;
export type LegalVocabulary = keyof typeof LEGAL_TOKENS;

/** One for all lists. What isn't here is neutral. */
const CHIP_TONES = new Map([
  ...hue('emerald', 'fact', 'clarified', 'documented', 'received', 'advisor'),
  ...hue('amber', 'claim', 'unresolved', 'unverified', 'obtain', 'explicit', 'decision_maker'),
  ...hue('sky', 'new', 'referenced', 'internal', 'witness'),
  ...hue('rose', 'conflict', 'verify', 'potential', 'counterparty'),
  ...hue('violet', 'client'),
  ...hue('indigo', 'public_body'),
]);

function hue(name: string, ...tokens: string[]) {
  return tokens.map((token) => [token, `hue-${name}`] as const);
}

/** The class that gives a `.word` its colour. */
export function legalTokenChip(token: string): string {
  return CHIP_TONES.get(token) ?? 'hue-none';
}

export function legalTokenLabel(t: TFunction, vocabulary: LegalVocabulary, token: string): string {
  return t(`session.legal.${vocabulary}.${token}`, { defaultValue: token });
}

interface WithFields {
  fields: Readonly<Record<string, string>>;
}

export function tokenOf({ fields }: WithFields, key: string): string {
  return (fields[key] ?? '').trim().toLowerCase();
}

/** The words of the list first, in its order, then the others as they come; each with its items. */
export function groupByToken<Item extends WithFields>(
  items: readonly Item[],
  fieldKey: string,
  vocabulary: LegalVocabulary,
): { token: string; items: Item[] }[] {
  const groups = new Map<string, Item[]>(LEGAL_TOKENS[vocabulary].map((token) => [token, []]));
  for (const item of items) {
    const token = tokenOf(item, fieldKey);
    groups.set(token, [...(groups.get(token) ?? []), item]);
  }
  return [...groups]
    .filter(([, { length }]) => length > 0)
    .map(([token, items]) => ({ token, items }));
}
