import {
  ensureOwnerMention,
  generateMentions,
  seedMentionsFromExtracts,
} from '../../ai/findMentions';
import { generateArtifact } from '../../ai/lensArtifacts';
import { createReading, runExtractionLensPipeline } from '../../ai/readingPipeline';
import { generateSummary, readSummary } from '../../ai/summary';
import { generateTagSuggestions } from '../../ai/tagSuggestions';
import {
  generateDecisions,
  generateTasks,
  readDecisions,
  readTasks,
} from '../../ai/tasksAndDecisions';
import { generateTitleSuggestion } from '../../ai/titleSuggestion';
import { translateDecisions, translateSummary, translateTasks } from '../../ai/translations';
import { done, registerHandler } from '../../core/ipc';
import { gatherCarryOver } from '../../store/folderMembers';
import { lensIdForExtraction } from '../../store/readings';
import { createMention, readMentions, updateMention } from '../../store/sessionMentions';
import { warmQuizBank } from '../../study/quiz/sessionQuiz';

/** Everything that a language model draws from a session. */
export function registerGeneratorHandlers(): void {
  registerHandler('summary:generate', ({ sessionId, outputLanguage, extractionId }) =>
    generateSummary(sessionId, outputLanguage, extractionId),
  );
  registerHandler('summary:get', async ({ sessionId, extractionId }) => ({
    text: await readSummary(sessionId, extractionId),
  }));
  registerHandler('summary:translate', ({ sessionId, targetLanguage, extractionId }) =>
    translateSummary(sessionId, targetLanguage, extractionId),
  );

  registerHandler('tasks:generate', async ({ sessionId, outputLanguage, extractionId }) => {
    const { tasks, meta } = await generateTasks(sessionId, outputLanguage, extractionId);
    return { items: tasks.items, ...meta };
  });
  registerHandler('tasks:get', async ({ sessionId, extractionId }) => ({
    tasks: await readTasks(sessionId, extractionId),
  }));
  registerHandler('tasks:translate', ({ sessionId, targetLanguage, extractionId }) =>
    translateTasks(sessionId, targetLanguage, extractionId),
  );
  registerHandler('tasks:carryOver', async ({ sessionId }) => ({
    items: await gatherCarryOver(sessionId),
  }));

  registerHandler('decisions:generate', async ({ sessionId, outputLanguage, extractionId }) => {
    const { decisions, meta } = await generateDecisions(sessionId, outputLanguage, extractionId);
    return { items: decisions.items, ...meta };
  });
  registerHandler('decisions:get', async ({ sessionId, extractionId }) => ({
    decisions: await readDecisions(sessionId, extractionId),
  }));
  registerHandler('decisions:translate', ({ sessionId, targetLanguage, extractionId }) =>
    translateDecisions(sessionId, targetLanguage, extractionId),
  );

  registerHandler('mentions:generate', async ({ sessionId }) => {
    const { mentions, meta } = await generateMentions(sessionId);
    return { items: mentions.items, ...meta };
  });
  registerHandler('mentions:get', async ({ sessionId }) => ({
    mentions: await ensureOwnerMention(sessionId).catch(() => readMentions(sessionId)),
  }));
  registerHandler('mentions:seedFromExtracts', async ({ sessionId }) => ({
    items: (await seedMentionsFromExtracts(sessionId)).items,
  }));
  registerHandler('mentions:create', async ({ sessionId, ...input }) => ({
    mention: await createMention(sessionId, input),
  }));
  registerHandler('mentions:update', async ({ sessionId, mentionId, patch }) => ({
    mention: await updateMention(sessionId, mentionId, patch),
  }));

  registerHandler('title:suggest', async ({ sessionId }) => {
    const { title, meta } = await generateTitleSuggestion(sessionId);
    return { title, ...meta };
  });
  registerHandler('tags:suggest', async ({ sessionId }) => {
    const { suggestions, meta } = await generateTagSuggestions(sessionId);
    return { suggestions, ...meta };
  });

  registerHandler('artifact:generate', async (input) => {
    const { sessionId, artifactTypeId, outputLanguage, extractionId } = input;
    const { artifact, meta } = await generateArtifact(
      sessionId,
      artifactTypeId,
      outputLanguage,
      extractionId,
    );
    return { items: artifact.items, ...meta };
  });
  registerHandler('extractions:create', async ({ sessionId, lensId, label, outputLanguage }) => {
    const extraction = await createReading(sessionId, lensId, label, outputLanguage);
    void warmQuizBank(sessionId, extraction.id, { force: true, outputLanguage });
    return { extraction };
  });
  registerHandler(
    'extractions:run',
    async ({ sessionId, extractionId, lensId, outputLanguage }) => {
      const lens = lensId ?? (await lensIdForExtraction(sessionId, extractionId));
      await runExtractionLensPipeline(sessionId, extractionId, lens, outputLanguage);
      void warmQuizBank(sessionId, extractionId, { force: true, outputLanguage });
      return done;
    },
  );
}
