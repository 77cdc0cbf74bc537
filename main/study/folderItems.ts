import { readdir } from 'node:fs/promises';
import type { ArtifactType } from '../../shared/artifactTypes';
import { mapInParallel } from '../core/sharedWork';
import { type GenericArtifactItem, readVisibleItems } from '../store/artifacts';
import type { FolderMember } from '../store/folderMembers';
import { addTo } from '../store/foundations';
import { extractionDir, listExtractions } from '../store/readings';
import { firstSourceSec, utteranceSecMap } from './sourceTimes';

/** They have pages of their own, or are no items of their own. */
export const SKIPPED_TYPES = ['summary', 'tasks', 'decisions', 'mentions', 'concept_relations'];

/** More of them at a time only fill the memory with transcripts. */
const SESSIONS_AT_ONCE = 3;

export interface FolderItem extends FolderMember {
  extractionId: string;
  artifactTypeId: string;
  item: GenericArtifactItem;
}

/** In the order of the members, their readings and the types. */
export async function readFolderItems(
  members: FolderMember[],
  types: Pick<ArtifactType, 'id'>[],
): Promise<FolderItem[]> {
  const found = await mapInParallel(members, SESSIONS_AT_ONCE, async (member) => {
    const items: FolderItem[] = [];
    const { sessionId } = member;
    for (const { id: extractionId } of await listExtractions(sessionId).catch(() => [])) {
      const files = await filesOf(sessionId, extractionId);
      for (const { id: artifactTypeId } of types) {
        if (!files.includes(`${artifactTypeId}.json`)) continue;
        for (const item of await readVisibleItems(sessionId, extractionId, artifactTypeId)) {
          items.push({ ...member, extractionId, artifactTypeId, item });
        }
      }
    }
    return items;
  });
  return found.flat();
}

function filesOf(sessionId: string, extractionId: string): Promise<string[]> {
  return readdir(extractionDir(sessionId, extractionId)).catch(() => []);
}

export interface TimedItem extends FolderItem {
  /** Where its first source with a time begins. */
  atSec?: number;
}

export async function withTimes(items: FolderItem[]): Promise<TimedItem[]> {
  const bySession = new Map<string, FolderItem[]>();
  for (const one of items) addTo(bySession, one.sessionId, one);
  const timed = await mapInParallel([...bySession], SESSIONS_AT_ONCE, async ([sessionId, own]) => {
    const isCited = own.some(({ item }) => item.sources?.length);
    const seconds = isCited ? await utteranceSecMap(sessionId) : new Map();
    return own.map((one) => ({ ...one, atSec: firstSourceSec(seconds, one.item.sources) }));
  });
  return timed.flat();
}
