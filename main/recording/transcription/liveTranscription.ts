import { mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { messageOf } from '../../../shared/messageOf';
import { SCHEMA_VERSION } from '../../../shared/session';
import { Transcript, type Utterance } from '../../../shared/sessionFiles';
import type { LanguageCode } from '../../../shared/settings';
import { changeJson, emptyWhenMissing, largestNumber } from '../../store/foundations';
import { type Chunk, listChunks, placeChunks } from '../sound/chunks';
import { cachePath, joinChunks } from '../sound/joinedSound';
import { onMicChunk } from '../sound/micChunks';
import { findPause, sliceWav, wavSeconds } from '../sound/wav';
import { chooseRecogniser, later, type Recognised, type Recogniser } from './recogniser';
import { spokenLanguage } from './spokenLanguage';
import { readTranscript, SPEAKER_OF, transcriptPath } from './transcriptFile';
import { reportTranscription } from './transcriptionProgress';
import { isTranscribing } from './transcriptionRuns';

/** Writes down what the microphone has recorded while the recording goes on. */
interface Live {
  sessionId: string;
  language: LanguageCode;
  /** By number; a long recording has thousands, so the folder is read only once. */
  chunks: Map<number, Pick<Chunk, 'index' | 'path' | 'bytes'>>;
  /** Everything before this second is written down. */
  pointSec: number;
  /** The stretch that is being recognised. */
  stretch: Promise<void> | null;
  cancel: AbortController;
  failures: number;
  /** No new stretch begins. */
  stop: () => void;
}

const TICK_MS = 5000;
const STRETCH_SEC = 60;
/** A stretch ends at a pause within its last seconds, so that no word is cut in two. */
const PAUSE_WITHIN_SEC = 15;
const MAX_FAILURES = 3;
const DRAIN_MS = 10_000;

let live: Live | null = null;

/** Never fails: a recording goes on without its live text. */
export async function startLive(sessionId: string, language?: LanguageCode): Promise<void> {
  live?.stop();
  const started: Live = {
    sessionId,
    language: 'auto',
    chunks: new Map(),
    pointSec: 0,
    stretch: null,
    cancel: new AbortController(),
    failures: 0,
    stop() {
      clearInterval(timer);
      stopListening();
    },
  };
  live = started;
  const { chunks } = started;
  const stopListening = onMicChunk((chunk) => {
    if (chunk.sessionId === sessionId) chunks.set(chunk.index, chunk);
  });
  const ready = prepare(started, language);
  const timer = setInterval(() => ready.then(() => tick(started)), TICK_MS);
  await ready;
}

/** Gives a stretch that is being recognised a moment to finish. The rest is left to the full run. */
export async function drainLive(sessionId: string): Promise<void> {
  if (live?.sessionId !== sessionId) return;
  const { stretch, cancel, stop } = live;
  live = null;
  stop();
  const timer = setTimeout(() => cancel.abort(), DRAIN_MS);
  await stretch;
  clearTimeout(timer);
}

/** After a full run over a recording that goes on. */
export function movePointOfLive(sessionId: string, pointSec: number): void {
  if (live?.sessionId === sessionId) live.pointSec = Math.max(live.pointSec, pointSec);
}

async function prepare(started: Live, language?: LanguageCode): Promise<void> {
  const { sessionId, chunks } = started;
  try {
    started.language = await spokenLanguage(sessionId, language);
    const before = (await listChunks(sessionId, 'mic')).filter(({ index }) => !chunks.has(index));
    for (const chunk of before) chunks.set(chunk.index, chunk);
    const last = before.at(-1);
    const recordedSec = last ? last.startSec + wavSeconds(last.bytes) : 0;
    started.pointSec = Math.min(recordedSec, await writtenSec(sessionId));
  } catch (error) {
    fail(started, error, { isFinal: true });
  }
}

/** How far a transcript's live text reaches; a continued recording writes on from there. */
async function writtenSec(sessionId: string): Promise<number> {
  const transcript = await readTranscript(sessionId);
  const texts = transcript?.utterances.filter(({ kind }) => kind === 'live') ?? [];
  // Without live text what was recorded before is none of this recording's business.
  if (!transcript?.progress || texts.length === 0) return Number.POSITIVE_INFINITY;
  return Math.max(transcript.progress.doneSec, ...texts.map(({ endSec }) => endSec));
}

function tick(current: Live): void {
  const { sessionId, chunks, pointSec } = current;
  if (live !== current || current.stretch || isTranscribing(sessionId)) return;
  const placed = placeChunks([...chunks.values()].sort((a, b) => a.index - b.index));
  const ahead = placed.filter(({ startSec, bytes }) => startSec + wavSeconds(bytes) > pointSec);
  const last = ahead.at(-1);
  if (!last || last.startSec + wavSeconds(last.bytes) - pointSec < STRETCH_SEC) return;
  current.stretch = transcribeStretch(current, ahead).finally(() => {
    current.stretch = null;
  });
}

async function transcribeStretch(
  current: Live,
  ahead: Pick<Chunk, 'path' | 'bytes' | 'startSec'>[],
): Promise<void> {
  const startedMs = Date.now();
  const { sessionId, language, cancel, pointSec } = current;
  let recogniser: Recogniser;
  try {
    recogniser = await chooseRecogniser();
  } catch (error) {
    fail(current, error, { isFinal: true });
    return;
  }
  const joined = cachePath(sessionId, 'live.wav');
  const stretch = cachePath(sessionId, 'live-stretch.wav');
  try {
    await mkdir(dirname(joined), { recursive: true });
    const joinedFromSec = ahead[0]!.startSec;
    await joinChunks(ahead, joined, joinedFromSec);
    const { startSec, bytes } = ahead.at(-1)!;
    const lengthSec = startSec + wavSeconds(bytes) - joinedFromSec;
    const cutSec = await findPause(joined, lengthSec - PAUSE_WITHIN_SEC, lengthSec);
    await sliceWav(joined, pointSec - joinedFromSec, cutSec, stretch);
    const recognised = await recogniser.recognise({
      wavPath: stretch,
      language,
      lowPriority: true,
      signal: cancel.signal,
    });
    await takeIn(current, recognised, joinedFromSec + cutSec, startedMs);
    current.failures = 0;
  } catch (error) {
    if (!cancel.signal.aborted) fail(current, error);
  } finally {
    await Promise.all([rm(joined, { force: true }), rm(stretch, { force: true })]);
  }
}

async function takeIn(
  current: Live,
  { language, segments }: Recognised,
  endSec: number,
  startedMs: number,
): Promise<void> {
  const { sessionId, pointSec } = current;
  if (segments.length === 0) {
    if (!isTranscribing(sessionId)) current.pointSec = Math.max(current.pointSec, endSec);
    return;
  }
  let isDropped = false;
  const transcript = await changeJson(
    transcriptPath(sessionId),
    Transcript,
    emptyWhenMissing(() => emptyTranscript(sessionId)),
    (before) => {
      // A full run that began meanwhile covers this stretch too.
      isDropped = isTranscribing(sessionId) || current.pointSec !== pointSec;
      if (isDropped) return undefined;
      let number =
        largestNumber(
          'live',
          before.utterances.map(({ id }) => id),
        ) + 1;
      const added = segments.map(
        (segment): Utterance => ({
          id: `live${number++}`,
          speakerId: SPEAKER_OF.mic.id,
          ...later(segment, pointSec),
          kind: 'live',
        }),
      );
      return {
        ...before,
        language: isKnown(before.language) ? before.language : language,
        speakers: before.speakers.some(({ id }) => id === SPEAKER_OF.mic.id)
          ? before.speakers
          : [SPEAKER_OF.mic, ...before.speakers],
        // What a full run had finished must not pass for the work of the next one.
        utterances: [...before.utterances.map(withoutFinal), ...added],
        progress: { doneSec: endSec, totalSec: endSec },
      };
    },
  );
  if (isDropped) return;
  current.pointSec = endSec;
  reportTranscription({
    sessionId,
    doneSec: endSec,
    totalSec: endSec,
    finished: {
      utterances: transcript.utterances.length,
      language: transcript.language ?? 'unknown',
      durationMs: Date.now() - startedMs,
    },
  });
}

function withoutFinal({ kind, ...utterance }: Utterance): Utterance {
  return kind === 'live' ? { ...utterance, kind } : utterance;
}

function isKnown(language: string | undefined): boolean {
  return language !== undefined && language !== 'unknown';
}

function emptyTranscript(sessionId: string): Transcript {
  return { schemaVersion: SCHEMA_VERSION, sessionId, speakers: [], utterances: [] };
}

/** The stretch is tried again, unless nothing would change. */
function fail(current: Live, error: unknown, { isFinal = false } = {}): void {
  console.error(`[live-transcribe] ${messageOf(error)}`);
  current.failures++;
  if (isFinal || current.failures >= MAX_FAILURES) current.stop();
}
