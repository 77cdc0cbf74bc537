import type { ArtifactType } from '../../../shared/artifactTypes';
import type { StudyGroup } from '../../../shared/contracts/folders';
import type { ConceptMastery, StudyQueue } from '../../../shared/contracts/study';

// What the page of a course says about its lectures, as plain functions.

export type StudyItem = StudyGroup['items'][number];

// ---- Lectures

export interface LectureStats {
  sessionId: string;
  title: string;
  /** How many items there are of each type, in the order of the groups. */
  counts: Map<string, number>;
}

/** In the order in which their items are met. */
export function buildLectureStats(groups: StudyGroup[]): LectureStats[] {
  const lectures = new Map<string, LectureStats>();
  for (const { artifactTypeId, items } of groups) {
    for (const { sessionId, sessionTitle } of items) {
      const lecture = lectures.get(sessionId) ?? {
        sessionId,
        title: sessionTitle,
        counts: new Map(),
      };
      lectures.set(sessionId, lecture);
      lecture.counts.set(artifactTypeId, (lecture.counts.get(artifactTypeId) ?? 0) + 1);
    }
  }
  return [...lectures.values()];
}

const MIN_PER_ITEM = 0.7;
const STEP_MIN = 5;

export function estimateStudyMin(counts: LectureStats['counts']): number {
  const items = [...counts.values()].reduce((sum, count) => sum + count, 0);
  return Math.max(STEP_MIN, Math.round((items * MIN_PER_ITEM) / STEP_MIN) * STEP_MIN);
}

// ---- How far the cards and the concepts have come

export type Bucket = 'strong' | 'fading' | 'due' | 'new';

export function bucketsOf({ due, later, fading, total }: StudyQueue['counts']) {
  return [
    ['strong', later - fading],
    ['fading', fading],
    ['due', due],
    ['new', total - due - later],
  ] as const satisfies [Bucket, number][];
}

const STRONG_PCT = 75;
const MOST_CONCEPTS = 4;

/** Of concepts that come weakest first. */
export function weakest(concepts: ConceptMastery[]): ConceptMastery[] {
  return concepts.filter(({ avgScorePct }) => avgScorePct < STRONG_PCT).slice(0, MOST_CONCEPTS);
}

export function strongest(concepts: ConceptMastery[]): ConceptMastery[] {
  return concepts
    .filter(({ avgScorePct }) => avgScorePct >= STRONG_PCT)
    .sort((a, b) => b.avgScorePct - a.avgScorePct)
    .slice(0, MOST_CONCEPTS);
}

// ---- Items

/** What the language model can say more about; undefined for other types. */
export function exploreKindFor(artifactTypeId?: string): 'question' | 'topic' | undefined {
  if (artifactTypeId === 'open_questions') return 'question';
  return artifactTypeId === 'topics' ? 'topic' : undefined;
}

/** What an item says, its name first. */
export function textOf({ fields }: StudyItem, type: Pick<ArtifactType, 'fields'>): string {
  return type.fields
    .map(({ key }) => fields[key])
    .filter(Boolean)
    .join(' — ');
}

export function headOf({ fields }: StudyItem, type?: Pick<ArtifactType, 'fields'>): string {
  const key = type?.fields[0]?.key;
  return (key && fields[key]) || (Object.values(fields)[0] ?? '');
}

const SAME_MOMENT_SEC = 120;
const MOST_RELATED = 6;

export interface RelatedItem {
  item: StudyItem;
  artifactTypeId: string;
}

/** Items of other types from the same moment of the same lecture. */
export function relatedFor(
  item: StudyItem,
  selfTypeId: string | undefined,
  groups: StudyGroup[],
): RelatedItem[] {
  const sources = new Set(item.sources);
  const isNear = (other: StudyItem) =>
    other.sources?.some((id) => sources.has(id)) ||
    (item.atSec !== undefined &&
      other.atSec !== undefined &&
      Math.abs(item.atSec - other.atSec) <= SAME_MOMENT_SEC);
  return groups
    .filter(({ artifactTypeId }) => artifactTypeId !== selfTypeId)
    .flatMap(({ artifactTypeId, items }) =>
      items
        // Ids are counted for each type, so another type's first item has the same one.
        .filter((other) => other !== item && other.sessionId === item.sessionId && isNear(other))
        .map((other) => ({ item: other, artifactTypeId })),
    )
    .slice(0, MOST_RELATED);
}
