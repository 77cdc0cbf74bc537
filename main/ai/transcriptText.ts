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
  if (readable(transcript).length === 0) throw failure('no-speech');
  return transcript;
}

type Said = Pick<Transcript, 'language' | 'utterances'>;

/** "[12:34] What was said", a line for all that a speaker says until another one does. */
export function formatTranscript(transcript: Said): string {
  let lastSpeaker: string | undefined;
  let text = '';
  for (const { speakerId, startSec, text: said } of readable(transcript)) {
    text += speakerId === lastSpeaker ? ` ${said}` : `\n[${clock(startSec)}] ${said}`;
    lastSpeaker = speakerId;
  }
  return text.trimStart();
}

/** "[u17] [12:34] Speaker: What was said", so that the model can say where it read something. */
export function formatTranscriptWithIds(transcript: Said & Pick<Transcript, 'speakers'>): string {
  const labels = new Map(transcript.speakers.map(({ id, label }) => [id, label]));
  const lines: string[] = [];
  let last = '';
  for (const { id, speakerId, startSec, text } of readable(transcript)) {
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

/** Without what isn't worth reading. */
function readable({ utterances, language = 'unknown' }: Said): Utterance[] {
  return utterances
    .filter(({ text }) => !isWhisperHallucination(text))
    .map((utterance) => ({ ...utterance, text: stripFillers(utterance.text, language) }))
    .filter(({ text }) => text.length >= MIN_LINE_CHARS);
}

/** A lone tag such as "[MUSIC]": the recogniser heard no words. */
export function isWhisperHallucination(text: string): boolean {
  return /^\[[^\]]*\]$/.test(text.trim());
}

/**
 * "uh", "uhm", "mhm", "hm", "ehm", "øhm", "øh", "ah" and "mm", however long they are drawn. After a
 * number they are units, as in "20 mm".
 */
const FILLERS =
  /(?<![\p{L}\p{N}_]|\d\s{1,2})(?:u+h+m*|u{2,}m+|um{2,}|m+h+m?|h+m+|e+h+m+|ø+h+m*|ah|m{2,}|(um|eh))(?![\p{L}\p{N}_])/giu;

/** Elsewhere "um" and "eh" are words, as in German and Portuguese, or nobody has checked. */
const UM_IS_NO_WORD = new Set(['en', 'no', 'nb', 'nn', 'da', 'sv', 'fi', 'nl']);

export function stripFillers(text: string, language = 'en'): string {
  const isNoWord = UM_IS_NO_WORD.has(language);
  return (
    text
      .replace(FILLERS, (filler, mayBeWord) => (mayBeWord && !isNoWord ? filler : ''))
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
