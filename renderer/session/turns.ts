import type { TranscriptWire } from '../../shared/contracts/transcription';

type Utterance = TranscriptWire['utterances'][number];

/** What one speaker said without a longer break: a paragraph of the transcript. */
export interface Turn {
  id: string;
  speakerId: string;
  startSec: number;
  sentences: Pick<Utterance, 'id' | 'startSec' | 'text'>[];
}

const LONGEST_TURN_SEC = 60;
const BREAK_SEC = 4;
/** Imported texts come in paragraphs of their own; what is recognised comes in shorter lines. */
const PARAGRAPH_CHARS = 120;
/** Minutes and imported texts name who speaks in the line itself: "Maya: The site is ready." */
const NAMES_ITS_SPEAKER = /^\s*\p{Lu}[\p{L}\p{M} .'-]{0,30}:\s/u;

/** Puts a transcript into paragraphs, so that it reads like a text and not like a log. */
export function turnsOf(utterances: readonly Utterance[]): Turn[] {
  const turns: Turn[] = [];
  let lastEndSec = 0;
  for (const { id, speakerId, startSec, endSec, text } of utterances) {
    const turn = turns.at(-1);
    const sentence = { id, startSec, text: text.trim() };
    if (
      turn?.speakerId === speakerId &&
      startSec - lastEndSec < BREAK_SEC &&
      endSec - turn.startSec < LONGEST_TURN_SEC &&
      text.length < PARAGRAPH_CHARS &&
      !NAMES_ITS_SPEAKER.test(text)
    ) {
      turn.sentences.push(sentence);
    } else {
      turns.push({ id, speakerId, startSec, sentences: [sentence] });
    }
    lastEndSec = endSec;
  }
  return turns;
}

/** The paragraph in which a moment of the recording lies. */
export function turnAt(turns: readonly Turn[], sec: number): Turn | undefined {
  return turns.findLast(({ startSec }) => startSec <= sec) ?? turns[0];
}
