import type { ConceptCluster } from '../../shared/contracts/study';
import { breathe } from '../core/sharedWork';
import { embedTexts } from '../search/embeddings';
import { listArtifactTypes } from '../store/artifactTypes';
import { resolveFolderMembers } from '../store/folderMembers';
import { cut } from '../store/foundations';
import { type Concept, conceptTypes, findConcepts, longest } from './concepts';
import { readFolderItems, withTimes } from './folderItems';

const LONGEST_EMBEDDED = 480;
/** From here on, two wordings mean the same thing. */
const ALIKE = 0.88;

export interface ConceptRegistry {
  clusters: Cluster[];
  embeddingsUsed: boolean;
}

export interface Cluster extends Omit<ConceptCluster, 'memberCount'> {
  members: { sessionId: string; extractionId: string; itemId: string; sources?: string[] }[];
}

/** The concepts of a course, each under all its wordings: by meaning when the local model server helps. */
export async function buildConceptRegistry(folderId: string): Promise<ConceptRegistry> {
  const members = await resolveFolderMembers(folderId);
  const types = conceptTypes(await listArtifactTypes());
  const concepts = findConcepts(await withTimes(await readFolderItems(members, types)), types);
  const merged: Concept[] = [];
  let embeddingsUsed = false;
  for (const { id } of types) {
    const own = concepts.filter(({ artifactTypeId }) => artifactTypeId === id);
    const vectors = own.length > 1 ? await embedTexts(own.map(describe)) : null;
    merged.push(...(vectors ? await mergeAlike(own, vectors) : own));
    embeddingsUsed ||= vectors !== null;
  }
  const clusters = merged
    .map(clusterOf)
    .sort(
      (a, b) => b.sessionIds.length - a.sessionIds.length || b.members.length - a.members.length,
    );
  return { clusters, embeddingsUsed };
}

function describe({ names, detail }: Concept): string {
  return cut(detail ? `${names[0]}: ${detail}` : names[0]!, LONGEST_EMBEDDED);
}

/** The concept that more items speak of keeps its name. */
async function mergeAlike(concepts: Concept[], vectors: Float32Array[]): Promise<Concept[]> {
  const kept: { concept: Concept; vector: Float32Array }[] = [];
  const mostItemsFirst = concepts
    .map((concept, place) => ({ concept, vector: vectors[place]! }))
    .sort((a, b) => b.concept.items.length - a.concept.items.length);
  for (const one of mostItemsFirst) {
    await breathe();
    const [nearest] = kept
      .map((other) => ({ other, likeness: likeness(one.vector, other.vector) }))
      .filter(({ likeness }) => likeness >= ALIKE)
      .sort((a, b) => b.likeness - a.likeness);
    if (nearest) nearest.other.concept = unite(nearest.other.concept, one.concept);
    else kept.push(one);
  }
  return kept.map(({ concept }) => concept);
}

/** Of vectors with length 1. */
function likeness(a: Float32Array, b: Float32Array): number {
  let sum = 0;
  for (let place = 0; place < a.length; place++) sum += a[place]! * b[place]!;
  return sum;
}

function unite(concept: Concept, joining: Concept): Concept {
  return {
    ...concept,
    names: [...new Set([...concept.names, ...joining.names])],
    detail: longest(concept.detail, joining.detail),
    items: [...concept.items, ...joining.items],
  };
}

function clusterOf({ id, artifactTypeId, names, detail, items }: Concept): Cluster {
  const [canonical, ...aliases] = names;
  const sessionIds = [...new Set(items.map(({ sessionId }) => sessionId))];
  const cited = items.filter(({ item }) => item.sources?.length);
  const seek = cited.find(({ sessionId }) => sessionId === sessionIds[0]) ?? cited[0];
  return {
    id,
    artifactTypeId,
    canonical: canonical!,
    aliases,
    ...(detail && { detail }),
    sessionIds,
    ...(seek && { seekSessionId: seek.sessionId }),
    ...(seek?.atSec !== undefined && { atSec: seek.atSec }),
    members: items.map(({ sessionId, extractionId, item }) => ({
      sessionId,
      extractionId,
      itemId: item.id,
      ...(item.sources && { sources: item.sources }),
    })),
  };
}
