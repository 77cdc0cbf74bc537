import { failure } from '../../shared/failures';
import type { Transcript, Utterance } from '../../shared/sessionFiles';
import { readTranscript } from '../recording/transcription/transcriptFile';

// A transcript as a language model reads it.

/** Longer transcripts are read in parts of this size. */
export const MAX_GEN_TRANSCRIPT_CHARS = 100_000;
/** What an utterance's id, time and speaker add to its text. */
const UTTERANCE_OVERHEAD_CHARS = 40;
const MIN_LINE_CHARS = 3;

/** Fails when there is nothing to read: of silence a model would invent a meeting. */
export async function readSessionTranscript(sessionId: string): Promise<Transcript> {
  const transcript = await readTranscript(sessionId);
  if (!transcript) throw failure('no-transcript');
  if (!transcript.utterances.some((utterance) => readableText(utterance))) {
    throw failure('no-speech');
  }
  return transcript;
}

/** "[12:34] What was said", a line for each utterance. */
export function formatTranscript({ utterances }: Pick<Transcript, 'utterances'>): string {
  return readable(utterances)
    .map(({ startSec, text }) => `[${clock(startSec)}] ${text}`)
    .join('\n');
}

/** "[u17] [12:34] Speaker: What was said", so that the model can say where it read something. */
export function formatTranscriptWithIds({
  utterances,
  speakers,
}: Pick<Transcript, 'utterances' | 'speakers'>): string {
  const labels = new Map(speakers.map(({ id, label }) => [id, label]));
  const lines: string[] = [];
  let last = '';
  for (const { id, speakerId, startSec, text } of readable(utterances)) {
    const said = `${labels.get(speakerId) ?? speakerId}: ${text}`;
    // Recognisers repeat themselves.
    if (said !== last) lines.push(`[${id}] [${clock(startSec)}] ${said}`);
    last = said;
  }
  return lines.join('\n');
}

/** Parts of at most `budget` characters; only an utterance longer than that gets a larger one. */
export function windowUtterances(utterances: Utterance[], budget: number): Utterance[][] {
  let window: Utterance[] = [];
  let size = 0;
  const windows = [window];
  for (const utterance of utterances) {
    const length = utterance.text.length + UTTERANCE_OVERHEAD_CHARS;
    if (window.length > 0 && size + length > budget) {
      window = [];
      windows.push(window);
      size = 0;
    }
    window.push(utterance);
    size += length;
  }
  return windows;
}

function readable(utterances: Utterance[]): Utterance[] {
  return utterances
    .map((utterance) => ({ ...utterance, text: readableText(utterance) }))
    .filter(({ text }) => text);
}

/** Empty when nothing worth reading was said. */
function readableText({ text }: Utterance): string {
  const cleaned = isWhisperHallucination(text) ? '' : stripFillers(text);
  return cleaned.length >= MIN_LINE_CHARS ? cleaned : '';
}

/** A lone tag such as "[MUSIC]": the recogniser heard no words. */
export function isWhisperHallucination(text: string): boolean {
  return /^\[[^\]]*\]$/.test(text.trim());
}

/** "uh", "um", "mhm", "hm", "ehm", "eh", "øhm", "øh", "ah" and "mm", however long they are drawn. */
const FILLERS =
  /(?<![\p{L}\p{N}_])(?:u+h*m+|u+h+|m+h+m?|h+m+|e+h+m+|eh|ø+h+m*|ah|m{2,})(?![\p{L}\p{N}_])/giu;

export function stripFillers(text: string): string {
  return (
    text
      .replace(FILLERS, '')
      .replace(/\s{2,}/g, ' ')
      // What stood around the filler: only the first of its marks stays, and none at the start.
      .replace(/\s(?=[,.;:!?])/g, '')
      .replace(/([,.;:!?])[,.;:!?]+/g, '$1')
      .replace(/^[\s,.;:!?]+/, '')
      .trim()
  );
}

function clock(seconds: number): string {
  const pad = (value: number) => String(Math.floor(value)).padStart(2, '0');
  return `${pad(seconds / 60)}:${pad(seconds % 60)}`;
}
