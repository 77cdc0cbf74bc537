import { registerHandler } from '../../core/ipc';
import { buildConceptRegistry } from '../../study/conceptRegistry';
import { folderDashboard } from '../../study/folderDashboard';
import { graphView } from '../../study/folderGraph';
import { studyView } from '../../study/folderStudy';
import { getCached } from '../../study/folderViewCache';

export function registerStudyHandlers(): void {
  registerHandler('folder:dashboard', ({ folderId }) => folderDashboard(folderId));
  registerHandler('folder:study', ({ folderId }) => getCached(studyView, folderId));
  registerHandler('folder:graph', ({ folderId }) => getCached(graphView, folderId));

  registerHandler('study:conceptRegistry', async ({ folderId }) => {
    const { clusters, embeddingsUsed } = await buildConceptRegistry(folderId);
    return {
      clusters: clusters.map(({ members, ...cluster }) => ({
        ...cluster,
        memberCount: members.length,
      })),
      embeddingsUsed,
    };
  });
}
