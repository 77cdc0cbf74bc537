import type { GenericArtifactItemWire } from '../../../shared/records';
import type { TextKey } from '../../../shared/translations';
import { normaliseLabel } from '../../../shared/words';

/** Says on the card of one term how another belongs to it. */
export interface RelationChip {
  relation: string;
  direction: 'out' | 'in';
  targetLabel: string;
  targetTypeId: string;
  targetNorm: string;
}

/** By the term's label as `normaliseLabel` writes it. */
export type ChipsByNorm = ReadonlyMap<string, RelationChip[]>;

/** Read the same from both ends. */
const SYMMETRIC = ['contrasts_with', 'related_to'];

const TEXTS: Record<string, Record<RelationChip['direction'], TextKey>> = {
  prerequisite_of: {
    out: 'study.relations.prerequisiteOut',
    in: 'study.relations.prerequisiteIn',
  },
  part_of: { out: 'study.relations.partOut', in: 'study.relations.partIn' },
  example_of: { out: 'study.relations.exampleOut', in: 'study.relations.exampleIn' },
  contrasts_with: { out: 'study.relations.contrasts', in: 'study.relations.contrasts' },
  related_to: { out: 'study.relations.related', in: 'study.relations.related' },
};

export function textOfChip({ relation, direction }: RelationChip): TextKey {
  return (TEXTS[relation] ?? TEXTS.related_to!)[direction];
}

type Item = Pick<GenericArtifactItemWire, 'fields' | 'dismissed'>;

/** Of two terms with one name the first counts, and a topic before a concept. */
export function buildRelationChips(
  topics: Item[],
  concepts: Item[],
  relations: Item[],
): ChipsByNorm {
  const terms = new Map<string, { typeId: string; label: string }>();
  const claim = (items: Item[], typeId: string, key: string) => {
    for (const { fields, dismissed } of items) {
      const label = fields[key]?.trim() ?? '';
      const norm = normaliseLabel(label);
      if (!dismissed && norm && !terms.has(norm)) terms.set(norm, { typeId, label });
    }
  };
  claim(topics, 'topics', 'name');
  claim(concepts, 'key_concepts', 'term');

  const chips = new Map<string, RelationChip[]>();
  const known = new Set<string>();
  const add = (norm: string, direction: 'out' | 'in', relation: string, targetNorm: string) => {
    const way = SYMMETRIC.includes(relation) ? '' : direction;
    const key = JSON.stringify([norm, relation, way, targetNorm]);
    if (known.has(key)) return;
    known.add(key);
    const { typeId, label } = terms.get(targetNorm)!;
    const chip = { relation, direction, targetLabel: label, targetTypeId: typeId, targetNorm };
    chips.set(norm, [...(chips.get(norm) ?? []), chip]);
  };
  for (const { fields, dismissed } of relations) {
    const from = normaliseLabel(fields.from ?? '');
    const to = normaliseLabel(fields.to ?? '');
    const relation = fields.relation?.trim();
    if (dismissed || !relation || from === to || !terms.has(from) || !terms.has(to)) continue;
    add(from, 'out', relation, to);
    add(to, 'in', relation, from);
  }
  return chips;
}
