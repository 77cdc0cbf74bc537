import type { TFunction } from 'i18next';
import { useMemo } from 'react';
import { messageOf } from '../../shared/messageOf';
import type { Session } from '../../shared/session';
import { activeJobsBus, isJobRunning, withActiveJob } from '../data/activeJobsBus';
import { invoke } from '../data/bridge';
import { askToConfirm, askToDelete } from '../data/confirmations';
import { sessionsBus } from '../data/sessionsBus';
import { useLatest } from '../data/useLatest';
import { useAiStatus } from '../parts/AiStatus';
import { generateArtifact, jobLabelKey } from '../recording/afterStop';
import { ofReading, type SessionActions, type SessionPageState } from './page';

const MEETINGS_FALLBACK = ['summary', 'tasks', 'decisions'];

const CONFIRM_DELETE = {
  audio: 'session.confirmDeleteAudio',
  screenshots: 'session.confirmDeleteScreenshots',
  video: 'session.confirmDeleteVideo',
} as const;

interface Context {
  session: Session;
  art: SessionPageState;
  t: TFunction;
  onDeleted: () => void;
  ai: ReturnType<typeof useAiStatus>;
}

/** What can be done with the session on the page. The actions stay the same while the page is there. */
export function useSessionActions(
  session: Session,
  art: SessionPageState,
  t: TFunction,
  onDeleted: () => void,
): SessionActions {
  const ai = useAiStatus();
  const context = useLatest<Context>({ session, art, t, onDeleted, ai });
  return useMemo(() => actionsOf(session.id, () => context.current), [session.id, context]);
}

function actionsOf(sessionId: string, now: () => Context): SessionActions {
  const changed = () => sessionsBus.emit(sessionId);
  let translations = 0;

  /** Failures of the page as a whole stand below its head. */
  const attempt = async (operation: () => Promise<unknown>): Promise<void> => {
    now().art.setActionError(null);
    try {
      await operation();
    } catch (failure) {
      now().art.setActionError(messageOf(failure));
    }
  };

  /**
   * Writes one part of a reading; the page reads the outcome from its file. A failure is told where
   * the part stands, if the reading is still on show. False: there is no language model to ask.
   */
  const generate = async (
    id: string,
    extractionId: string,
    outputLanguage?: string,
  ): Promise<boolean> => {
    const job = { sessionId, labelKey: jobLabelKey(id), extractionId };
    // Other parts share a name as jobs, and one of them says nothing about another.
    const isNamed = job.labelKey !== 'jobs.label.artifact';
    if (isNamed && isJobRunning(activeJobsBus.list(), job)) return true;
    const tell = (error: string | null) => {
      const { art } = now();
      if (art.currentExtractionId !== extractionId) return;
      if (id === 'summary') art.setSummaryError(error);
      else if (id === 'tasks') art.setTasksError(error);
      else if (id === 'decisions') art.setDecisionsError(error);
      else art.setActionError(error);
    };
    tell(null);
    await now().art.finishSummary();
    try {
      await withActiveJob({ ...job, sessionTitle: now().session.title }, () =>
        generateArtifact(sessionId, id, { ...ofReading(extractionId), outputLanguage }),
      );
      return true;
    } catch (failure) {
      if (now().ai.reportError(failure)) return false;
      tell(messageOf(failure));
      return true;
    } finally {
      changed();
    }
  };

  const generateShown = async (id: string, outputLanguage?: string): Promise<void> => {
    const { currentExtractionId } = now().art;
    if (await now().ai.requireAi()) await generate(id, currentExtractionId, outputLanguage);
  };

  const confirmRestart = async (): Promise<boolean> => {
    const { art, t } = now();
    const act = { text: t('session.transcribe.restart'), variant: 'danger' } as const;
    return !art.transcript || askToConfirm(t('session.transcribe.confirmRestart'), act);
  };

  return {
    confirmRestart,
    async transcribe({ restart = false, source, isConfirmed = false } = {}) {
      if (now().art.transcribing) return false;
      if (restart && !isConfirmed && !(await confirmRestart())) return false;
      const { langChoice, sourceChoice, setTranscribeError } = now().art;
      const track = source ?? sourceChoice;
      const job = {
        sessionId,
        sessionTitle: now().session.title,
        labelKey: 'jobs.label.transcription',
      } as const;
      const request = {
        sessionId,
        language: langChoice,
        ...(track !== 'both' && { source: track }),
        ...(restart && { restart }),
      };
      try {
        await withActiveJob(job, () => invoke('transcription:run', request));
        return true;
      } catch (failure) {
        setTranscribeError(messageOf(failure));
        return false;
      } finally {
        changed();
      }
    },

    summarize: (outputLanguage) => generateShown('summary', outputLanguage),
    extractTasks: (outputLanguage) => generateShown('tasks', outputLanguage),
    extractDecisions: (outputLanguage) => generateShown('decisions', outputLanguage),

    async regenerateAll(artifactTypeIds, outputLanguage) {
      const { art, ai } = now();
      // All parts are written for the reading that was on show at the beginning.
      const extractionId = art.currentExtractionId;
      if (art.regeneratingAll || !(await ai.requireAi())) return;
      art.setRegeneratingAll(true);
      try {
        for (const id of artifactTypeIds?.length ? artifactTypeIds : MEETINGS_FALLBACK) {
          if (!(await generate(id, extractionId, outputLanguage))) return;
        }
        const reading = { sessionId, ...ofReading(extractionId), outputLanguage };
        invoke('quiz:warmBank', { ...reading, force: true }).catch(() => {});
      } finally {
        art.setRegeneratingAll(false);
      }
    },

    async selectViewLang(lang) {
      translations += 1;
      const translation = translations;
      const { art } = now();
      art.setTranslateError(null);
      art.setTranslating(lang !== 'original');
      if (lang === 'original') return art.setViewLang(lang);

      const { currentExtractionId, summary, tasks, decisions } = art;
      const isWanted = () =>
        translation === translations && now().art.currentExtractionId === currentExtractionId;
      const request = { sessionId, ...ofReading(currentExtractionId), targetLanguage: lang };
      try {
        await art.finishSummary();
        const [text, taskList, decisionList] = await Promise.all([
          summary ? invoke('summary:translate', request) : null,
          tasks && invoke('tasks:translate', request),
          decisions && invoke('decisions:translate', request),
        ]);
        if (!isWanted()) return;
        art.setTSummary(text?.text ?? null);
        art.setTTasks(taskList);
        art.setTDecisions(decisionList);
        art.setViewLang(lang);
      } catch (failure) {
        if (isWanted()) art.setTranslateError(messageOf(failure));
      } finally {
        if (translation === translations) art.setTranslating(false);
      }
    },

    async onClickDelete() {
      const { session, t, onDeleted } = now();
      const question = t('session.confirmDelete', { title: session.title });
      if (!(await askToDelete(question))) return;
      await attempt(async () => {
        await invoke('sessions:delete', { sessionId, scope: 'all' });
        onDeleted();
      });
    },
    async onClickDeleteType(kind) {
      if (!(await askToDelete(now().t(CONFIRM_DELETE[kind])))) return;
      await attempt(() => invoke('sessions:delete', { sessionId, scope: kind }));
      changed();
    },

    async dismissPersonMentions(personId) {
      const linked = now().art.mentions?.items.filter(
        (mention) =>
          mention.kind === 'person' && mention.personId === personId && !mention.dismissed,
      );
      await attempt(async () => {
        for (const { id: mentionId } of linked ?? []) {
          await invoke('mentions:update', { sessionId, mentionId, patch: { dismissed: true } });
        }
      });
      changed();
    },
    // Everything that shows the session reads it again, the page's people and mentions among it.
    refreshMentions: async () => changed(),
    refreshAttach: async () => changed(),
  };
}
