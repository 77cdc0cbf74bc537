import { done, registerHandler } from '../../core/ipc';
import { deeperCard, explainCard, exploreStudyItem } from '../../study/cardHelp';
import { cardSourceContext } from '../../study/cardSources';
import { buildConceptRegistry } from '../../study/conceptRegistry';
import { folderDashboard } from '../../study/folderDashboard';
import { graphView } from '../../study/folderGraph';
import { studyView } from '../../study/folderStudy';
import { getCached } from '../../study/folderViewCache';
import {
  awardForStudyEvent,
  getProfile,
  resetProfile,
  setDailyGoal,
} from '../../study/gamification';
import { createManualCard, setCardNote } from '../../study/ownCards';
import { gradeStudyItem } from '../../study/reviewState';
import { buildStudyQueue, queueView } from '../../study/studyQueue';

export function registerStudyHandlers(): void {
  registerHandler('folder:dashboard', ({ folderId }) => folderDashboard(folderId));
  registerHandler('folder:study', ({ folderId }) => getCached(studyView, folderId));
  registerHandler('folder:graph', ({ folderId }) => getCached(graphView, folderId));

  // Whoever names a mode opens a review, which must not offer cards rated a moment ago.
  registerHandler('study:queue', ({ mode, ...scope }) =>
    scope.folderId && !scope.sessionId
      ? getCached(queueView(mode), scope.folderId, { fresh: mode !== undefined })
      : buildStudyQueue({ mode, ...scope }),
  );
  registerHandler('study:grade', async ({ sessionId, itemKey, rating }) => {
    const { due, stability, reps } = await gradeStudyItem(sessionId, itemKey, rating);
    const gamification = await awardForStudyEvent({ kind: 'flashcard', rating });
    return { due, stability, reps, gamification };
  });
  registerHandler('study:cardContext', async ({ sessionId }) => {
    const { kind, pageByUtterance } = await cardSourceContext(sessionId);
    const utterancePage = Object.fromEntries(pageByUtterance);
    return { kind, ...(pageByUtterance.size > 0 && { utterancePage }) };
  });

  registerHandler('study:explainCard', ({ sessionId, ...card }) => explainCard(sessionId, card));
  registerHandler('study:deeperCard', ({ sessionId, ...card }) => deeperCard(sessionId, card));
  registerHandler('study:exploreItem', ({ sessionId, ...item }) =>
    exploreStudyItem(sessionId, item),
  );
  registerHandler('study:createCard', createManualCard);
  registerHandler('study:setCardNote', async (note) => {
    await setCardNote(note);
    return done;
  });

  registerHandler('gamification:profile', getProfile);
  registerHandler('gamification:setGoal', ({ dailyGoal }) => setDailyGoal(dailyGoal));
  registerHandler('gamification:reset', resetProfile);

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
