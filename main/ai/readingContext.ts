import type { Transcript, Utterance } from '../../shared/sessionFiles';
import { EXAMPLE_ID } from '../store/builtInLenses';
import { getDictionary, glossaryLines } from '../store/dictionary';
import {
  cloudLensIdFor,
  getActiveLensById,
  type Lens,
  lensPrompt,
  renderPrompt,
} from '../store/lenses';
import { lensIdForExtraction, rememberExtractionLanguage } from '../store/readings';
import { readSession } from '../store/sessions';
import { languageName, resolveOutputLanguage } from './outputLanguage';
import { ownerPromptHint } from './owner';
import { type LlmCallMeta, llmExtractArray, type StructuredRequest } from './structuredOutput';
import {
  formatTranscriptWithIds,
  MAX_GEN_TRANSCRIPT_CHARS,
  readSessionTranscript,
  windowUtterances,
} from './transcriptText';
import { aiWorker } from './worker';

/** What every prompt of a reading is made from. */
export interface ReadingContext {
  about: { sessionId: string; extractionId: string };
  transcript: Transcript;
  lens: Lens;
  /** The transcript's language code, or "unknown". */
  language: string;
  vars: { targetLang: string; translateHint: string; glossary: string; date: string };
}

/** Changes nothing unless there is a transcript to read and a model to read it. */
export async function readingContext(
  sessionId: string,
  extractionId: string,
  outputLanguage?: string,
): Promise<ReadingContext> {
  const transcript = await readSessionTranscript(sessionId);
  aiWorker.assertModelConfigured();
  const [chosen, lensId, dictionary, startedAt] = await Promise.all([
    rememberExtractionLanguage(sessionId, extractionId, outputLanguage),
    lensIdForExtraction(sessionId, extractionId),
    getDictionary(),
    readSession(sessionId).then(
      (session) => session.startedAt,
      () => null,
    ),
  ]);
  const said = transcript.utterances.map(({ text }) => text.toLowerCase()).join('\n');
  const entries = dictionary.entries.filter(({ term, aliases }) =>
    [term, ...aliases].some((form) => said.includes(form.toLowerCase())),
  );
  const written = await resolveOutputLanguage(transcript.language, chosen);
  return {
    about: { sessionId, extractionId },
    transcript,
    lens: await getActiveLensById(lensId),
    language: transcript.language ?? 'unknown',
    vars: {
      targetLang: written ? languageName(written) : "the transcript's original language",
      translateHint: written ? ' (translate from the transcript if needed)' : '',
      glossary: glossaryLines({ ...dictionary, entries }).join('\n'),
      date: startedAt ? dayOf(startedAt) : '',
    },
  };
}

/** "Friday, 2027-01-01", on the user's own calendar. */
function dayOf(startedAt: string): string {
  const day = new Date(startedAt);
  const weekday = day.toLocaleDateString('en', { weekday: 'long' });
  return `${weekday}, ${day.toLocaleDateString('sv')}`; // Swedes write 2027-01-01
}

/** A long transcript in parts, each as the model reads it. */
export function transcriptWindows({ language, speakers, utterances }: Transcript): string[] {
  return windowUtterances(utterances, MAX_GEN_TRANSCRIPT_CHARS).map((window: Utterance[]) =>
    formatTranscriptWithIds({ language, speakers, utterances: window }),
  );
}

/** Asks for a list of items out of each window, one after the other. */
export async function* extractFromWindows<T>(
  { about, lens, language, vars }: ReadingContext,
  key: string,
  record: StructuredRequest<T>['record'],
  windows: string[],
  moreVars: Record<string, string> = {},
): AsyncGenerator<{ items: T[]; meta: LlmCallMeta }> {
  const ownerHint = await ownerPromptHint(about.sessionId);
  for (const transcript of windows) {
    const all = { language, ownerHint, ...vars, transcript, ...moreVars };
    const prompts = renderExtractPrompts(lens, key, all);
    const { items, meta } = await llmExtractArray({ ...prompts, record, about });
    // Small models repeat the example.
    yield { items: items.filter((item) => !JSON.stringify(item).includes(EXAMPLE_ID)), meta };
  }
}

/** `key` is an artifact type id, or "mentions/summary". */
export function renderExtractPrompts(
  lens: Lens,
  key: string,
  vars: Record<string, string>,
): Pick<StructuredRequest<unknown>, 'system' | 'userPrompt'> & {
  cloud: { taskId: string; vars: typeof vars };
} {
  const { system, user } = lensPrompt(lens, key);
  return {
    system: renderPrompt(system, vars),
    userPrompt: renderPrompt(user, vars),
    cloud: { taskId: `lens:${cloudLensIdFor(lens, key)}:${key}`, vars },
  };
}
