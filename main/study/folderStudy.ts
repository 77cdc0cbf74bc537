import type { ChannelReply } from '../../shared/contracts';
import type { StudyGroup } from '../../shared/contracts/folders';
import { listArtifactTypes } from '../store/artifactTypes';
import { resolveFolderMembers } from '../store/folderMembers';
import { readFolderItems, SKIPPED_TYPES, withTimes } from './folderItems';
import type { FolderView } from './folderViewCache';

type FolderStudy = ChannelReply<'folder:study'>;

const MOST_ITEMS = 500;

export const studyView: FolderView<FolderStudy> = {
  key: 'study',
  event: 'study',
  sessionFiles: ['extractions.json', 'transcript.json'],
  compute: aggregateFolderStudy,
};

/** All that the sessions of a folder hold to study, by its kind. */
export async function aggregateFolderStudy(folderId: string): Promise<FolderStudy> {
  const members = await resolveFolderMembers(folderId);
  const types = (await listArtifactTypes()).filter(({ id }) => !SKIPPED_TYPES.includes(id));
  const groups = new Map<string, StudyGroup>();
  const known = new Set<string>();
  for (const found of await withTimes(await readFolderItems(members, types))) {
    const { sessionId, title, extractionId, artifactTypeId, atSec, item } = found;
    // Two readings of one session often hold the same card.
    const key = JSON.stringify([artifactTypeId, sessionId, item.fields]);
    if (known.has(key)) continue;
    known.add(key);
    const group = groups.get(artifactTypeId) ?? { artifactTypeId, items: [] };
    groups.set(artifactTypeId, group);
    if (group.items.length === MOST_ITEMS) continue;
    group.items.push({
      id: `${sessionId}-${extractionId}-${item.id}`,
      fields: item.fields,
      sessionId,
      sessionTitle: title,
      ...(atSec !== undefined && { atSec }),
      ...(item.sources?.length && { sources: item.sources }),
    });
  }
  return { groups: [...groups.values()], sessionCount: members.length };
}
