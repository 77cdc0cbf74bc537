import { codeOf, failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { Session } from '../../shared/session';
import type { LanguageCode } from '../../shared/settings';
import type { TextKey } from '../../shared/translations';
import { withActiveJob } from '../data/activeJobsBus';
import { invoke } from '../data/bridge';
import i18n from '../data/i18n';
import { pipelineBus } from '../data/pipelineBus';
import { sessionsBus } from '../data/sessionsBus';
import { looksDefaultTitle } from './defaultTitle';
import type { AfterStopSteps } from './useRecordingControl';

/** Sessions whose run began and has not failed: asking for them again does nothing. */
export const afterStopKicked = new Set<string>();

/** The same run for a stop that reaches this window on two roads, but only once. */
export async function runAfterStopOnce(
  sessionId: string,
  steps: AfterStopSteps,
  language?: LanguageCode,
  isQuiet = false,
): Promise<void> {
  if (afterStopKicked.has(sessionId)) return;
  afterStopKicked.add(sessionId);
  await runAfterStop(sessionId, steps, language, isQuiet);
}

/** What a run has still to do, for another try should it fail. */
export const leftUndone = new Map<string, { steps: AfterStopSteps; language?: LanguageCode }>();
const READ_ONLY = { transcribe: false, summarize: true, extract: true };

/** Takes a failed run up again: a recording that was transcribed is only read again. */
export async function retryAfterStopArtifacts(sessionId: string): Promise<void> {
  afterStopKicked.delete(sessionId);
  const { steps = READ_ONLY, language } = leftUndone.get(sessionId) ?? {};
  await runAfterStopOnce(sessionId, steps, language);
}

/**
 * Transcribes a recording, lets the language model read it and gives it a title, one after the other.
 * What went wrong is told through `pipelineBus`; only a failure that nobody expected also rejects.
 */
export async function runAfterStop(
  sessionId: string,
  steps: AfterStopSteps,
  language?: LanguageCode,
  isQuiet = false,
): Promise<void> {
  if (!steps.transcribe && !steps.summarize && !steps.extract) return;
  const artifactTypeIds = (await primaryArtifactTypeIds(sessionId)).filter((id) => {
    if (id === 'mentions') return false;
    return id === 'summary' ? steps.summarize : steps.extract;
  });
  const labels = [
    ...(steps.transcribe ? ['transcribe', 'refine'] : []),
    ...artifactTypeIds,
    ...(steps.summarize ? ['title'] : []),
  ].map(phaseLabel);
  if (labels.length === 0) return;

  const run = await startRun(sessionId, labels, isQuiet);
  leftUndone.set(sessionId, { steps, language });
  try {
    if (steps.transcribe) await transcribe(run, language);
    leftUndone.set(sessionId, { steps: { ...steps, transcribe: false } });
    const failed = (await hasSpeech(sessionId))
      ? await generateAll(run, artifactTypeIds)
      : { error: failure('no-speech'), atPhase: 0 };
    if (failed) {
      afterStopKicked.delete(sessionId);
      pipelineBus.fail(messageOf(failed.error), failed.atPhase);
      return;
    }
    leftUndone.delete(sessionId);
    if (steps.summarize) await suggestTitle(run).catch(warnOf('title suggestion failed:'));
    pipelineBus.finish();
  } catch (error) {
    afterStopKicked.delete(sessionId);
    if (codeOf(error) === 'cancelled') {
      pipelineBus.reset();
      return;
    }
    pipelineBus.fail(messageOf(error));
    throw error;
  }
}

interface Run {
  sessionId: string;
  /** Shows the next phase, and says which one it is. */
  nextPhase(): number;
  /** Lists an operation as a job of the session while it runs. */
  job<T>(labelKey: TextKey, operation: () => Promise<T>): Promise<T>;
}

async function startRun(sessionId: string, labels: string[], isQuiet: boolean): Promise<Run> {
  const session = await readSession(sessionId).catch(() => undefined);
  const { title, space } = session ?? {};
  pipelineBus.start(sessionId, labels.length, title, labels, space, isQuiet);
  let phase = -1;
  return {
    sessionId,
    nextPhase() {
      phase += 1;
      pipelineBus.step(phase, labels[phase] ?? '');
      return phase;
    },
    job: (labelKey, operation) =>
      withActiveJob({ sessionId, sessionTitle: session?.title ?? null, labelKey }, operation),
  };
}

async function transcribe({ sessionId, nextPhase, job }: Run, language?: LanguageCode) {
  nextPhase();
  const spoken = language && language !== 'auto' ? { language } : {};
  await job('jobs.label.transcription', () =>
    invoke('transcription:run', { sessionId, ...spoken }),
  );
  sessionsBus.emit(sessionId);

  nextPhase();
  await job('jobs.label.refine', () => invoke('dictionary:applyToSession', { sessionId })).then(
    () => sessionsBus.emit(sessionId),
    warnOf('refine failed:'),
  );
}

/** One that fails leaves the others to be made. Returns the first failure. */
async function generateAll({ sessionId, nextPhase, job }: Run, artifactTypeIds: string[]) {
  let firstFailure: { error: unknown; atPhase: number } | null = null;
  for (const id of artifactTypeIds) {
    const atPhase = nextPhase();
    try {
      await job(jobLabelKey(id), () => generateArtifact(sessionId, id));
      sessionsBus.emit(sessionId);
    } catch (error) {
      console.warn(`[after-stop] ${id} failed:`, error);
      firstFailure ??= { error, atPhase };
      if (codeOf(error) === 'no-speech') break;
    }
  }
  return firstFailure;
}

/** What the lens of the session's own reading asks for, in its order. */
export async function primaryArtifactTypeIds(sessionId: string): Promise<string[]> {
  try {
    const [{ extractions }, { lenses }] = await Promise.all([
      invoke('extractions:list', { sessionId }),
      invoke('lenses:list', {}),
    ]);
    const lensId = extractions.find(({ id }) => id === 'primary')?.lensId ?? 'meetings';
    return lenses.find(({ id }) => id === lensId)?.artifactTypeIds ?? [...MEETING_ARTIFACTS];
  } catch {
    return [...MEETING_ARTIFACTS];
  }
}

const MEETING_ARTIFACTS = ['summary', 'tasks', 'decisions'] as const;

const PHASE_KEYS: Record<string, string> = {
  transcribe: 'pipeline.phase.transcribe',
  refine: 'pipeline.phase.refine',
  summary: 'pipeline.phase.summarize',
  tasks: 'pipeline.phase.tasks',
  decisions: 'pipeline.phase.decisions',
  mentions: 'pipeline.phase.mentions',
  title: 'session.pipeline.step.title',
};

/** The name under which `pipelineBus` shows a step, or an artifact type, in the window's language. */
export function phaseLabel(id: string): string {
  return i18n.t(PHASE_KEYS[id] ?? `session.artifactTypes.${id}.name`, { defaultValue: id });
}

export function jobLabelKey(artifactTypeId: string): TextKey {
  const own = ([...MEETING_ARTIFACTS, 'mentions'] as const).find((id) => id === artifactTypeId);
  return `jobs.label.${own ?? 'artifact'}`;
}

/**
 * Has the language model write one part of a reading. Without a name the session's own reading is
 * meant, without a language the one that suits it.
 */
export function generateArtifact(
  sessionId: string,
  artifactTypeId: string,
  reading: { extractionId?: string; outputLanguage?: string } = {},
): Promise<unknown> {
  switch (artifactTypeId) {
    case 'summary':
    case 'tasks':
    case 'decisions':
      return invoke(`${artifactTypeId}:generate`, { sessionId, ...reading });
    case 'mentions':
      // They belong to the session, whatever it is read for.
      return invoke('mentions:generate', { sessionId });
    default:
      return invoke('artifact:generate', { sessionId, artifactTypeId, ...reading });
  }
}

async function readSession(sessionId: string): Promise<Session> {
  return (await invoke('sessions:get', { sessionId })).session;
}

async function hasSpeech(sessionId: string): Promise<boolean> {
  const { transcript } = await invoke('transcription:get', { sessionId });
  return transcript !== null && transcript.utterances.length > 0;
}

/** Replaces a title that the program made up; beside one that somebody chose the new one waits. */
async function suggestTitle({ sessionId, nextPhase, job }: Run): Promise<void> {
  nextPhase();
  const suggestion = await job('jobs.label.title', () => invoke('title:suggest', { sessionId }));
  const title = suggestion.title.trim();
  // Read only now: somebody may have typed a title while the model was thinking.
  const session = await readSession(sessionId);
  if (!title || title === session.title.trim()) return;
  if (looksDefaultTitle(session.title)) {
    await invoke('sessions:updateTitle', { sessionId, title }).catch(warnOf('apply title failed:'));
  } else {
    await invoke('sessions:setSuggestedTitle', { sessionId, title }).catch(
      warnOf('park title failed:'),
    );
  }
  sessionsBus.emit(sessionId);
}

function warnOf(what: string): (error: unknown) => void {
  return (error) => console.warn(`[after-stop] ${what}`, error);
}
