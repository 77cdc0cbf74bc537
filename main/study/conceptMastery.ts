import type { ChannelReply } from '../../shared/contracts';
import type { ConceptMastery } from '../../shared/contracts/study';
import type { QuizAnswerRecordWire } from '../../shared/records';
import { normaliseLabel } from '../../shared/words';
import { mapInParallel } from '../core/sharedWork';
import { resolveFolderMembers } from '../store/folderMembers';
import { addTo } from '../store/foundations';
import { buildConceptRegistry } from './conceptRegistry';
import type { FolderView } from './folderViewCache';
import { QUIZ_ATTEMPTS_FILENAME, readFolderQuizAttempts, readQuizAttempts } from './quiz/attempts';
import { FOLDER_QUIZ_FOLDER } from './quiz/banks';

const MOST_CONCEPTS = 50;
const SESSIONS_AT_ONCE = 8;

export const masteryView: FolderView<ChannelReply<'study:conceptMastery'>> = {
  key: 'mastery',
  event: 'mastery',
  sessionFiles: ['extractions.json', 'transcript.json', QUIZ_ATTEMPTS_FILENAME],
  // The folder's time tells of each new file in it.
  workspaceFiles: [FOLDER_QUIZ_FOLDER],
  compute: async (folderId) => ({ concepts: await folderConceptMastery(folderId) }),
};

/** How well the learner answers on each concept of a course, the weakest first. */
export async function folderConceptMastery(folderId: string): Promise<ConceptMastery[]> {
  const answers = await conceptAnswers(folderId);
  if (answers.length === 0) return [];
  const nameOf = await canonicalNames(folderId);
  const groups = new Map<string, ConceptAnswer[]>();
  for (const answer of answers) {
    const label = normaliseLabel(answer.concept);
    if (!label) continue;
    const name = nameOf.get(label);
    addTo(groups, name ? normaliseLabel(name) : label, {
      ...answer,
      concept: name ?? answer.concept,
    });
  }
  return [...groups.values()]
    .map((group) => {
      const sum = group.reduce((sum, { scorePct }) => sum + scorePct, 0);
      return {
        concept: group[0]!.concept,
        attempts: group.length,
        avgScorePct: Math.round((sum / group.length) * 10) / 10,
        lastAt: group
          .map(({ at }) => at)
          .sort()
          .at(-1)!,
      };
    })
    .sort((a, b) => a.avgScorePct - b.avgScorePct || b.attempts - a.attempts)
    .slice(0, MOST_CONCEPTS);
}

interface ConceptAnswer {
  concept: string;
  scorePct: number;
  at: string;
}

async function conceptAnswers(folderId: string): Promise<ConceptAnswer[]> {
  const members = await resolveFolderMembers(folderId);
  const files = await mapInParallel(members, SESSIONS_AT_ONCE, ({ sessionId }) =>
    readQuizAttempts(sessionId),
  );
  const attempts: { answers: QuizAnswerRecordWire[]; completedAt: string }[] = [
    ...files.flatMap(({ attempts }) => attempts),
    ...(await readFolderQuizAttempts(folderId)).attempts,
  ];
  return attempts.flatMap(({ answers, completedAt }) =>
    answers.flatMap(({ question, scorePct }) =>
      question.concept ? [{ concept: question.concept, scorePct, at: completedAt }] : [],
    ),
  );
}

/** From every wording of a concept to its name, where the course's own concepts can be read. */
async function canonicalNames(folderId: string): Promise<Map<string, string>> {
  const { clusters } = await buildConceptRegistry(folderId).catch(() => ({ clusters: [] }));
  const names = new Map<string, string>();
  for (const { canonical, aliases } of clusters) {
    for (const wording of [canonical, ...aliases]) {
      const label = normaliseLabel(wording);
      if (!names.has(label)) names.set(label, canonical);
    }
  }
  return names;
}
