import { rm } from 'node:fs/promises';
import { failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import { SCHEMA_VERSION, type SessionStatus } from '../../../shared/session';
import {
  serializeSessionFile,
  type Transcript,
  type Utterance,
} from '../../../shared/sessionFiles';
import type { LanguageCode } from '../../../shared/settings';
import {
  atomicWriteFile,
  coalescedAtomicWrite,
  copyAside,
  flushCoalescedWrites,
  inTurn,
} from '../../core/files';
import { updateSettings } from '../../core/settings';
import { largestNumber } from '../../store/foundations';
import { type Track, updateSessionRecord } from '../../store/sessionFolder';
import { isInUse } from '../../store/sessionUse';
import { buildTimeline } from '../../store/timeline';
import { findEcho } from '../sound/echo';
import { cachePath, concatSourceWav } from '../sound/joinedSound';
import { sliceWav } from '../sound/wav';
import { movePointOfLive } from './liveTranscription';
import { chooseRecogniser, later, type Recogniser, type Segment } from './recogniser';
import { repairLoops } from './repetitions';
import { stderrOf } from './speechProgram';
import { spokenLanguage } from './spokenLanguage';
import { type StartingPoint, startingPoint } from './startingPoint';
import { readTranscript, SPEAKER_OF, transcriptPath } from './transcriptFile';
import { reportTranscription, type TranscriptionProgress } from './transcriptionProgress';
import { runTranscription } from './transcriptionRuns';
import { writeLastErrorLog } from './whisperErrorLog';

export interface TranscribeOptions {
  language?: LanguageCode;
  source?: Track | 'both';
  /** Begins at the start, wherever the last run stopped. */
  restart?: boolean;
}

/** A joined track and its place on the axis on which the tracks follow each other. */
interface PlacedTrack {
  track: Track;
  wavPath: string;
  axisSec: number;
  durationSec: number;
}

/** A transcription under way. Utterances are placed in the session's own time. */
interface Work {
  sessionId: string;
  signal: AbortSignal;
  recogniser: Recogniser;
  asked: LanguageCode;
  tracks: PlacedTrack[];
  totalSec: number;
  start: StartingPoint;
  doneSec: number;
  utterances: Utterance[];
  nextNumber: number;
  language: string | undefined;
  lastCheckpointMs: number;
}

/** A checkpoint holds the whole text so far, so each costs more than the one before. */
const CHECKPOINT_EVERY_MS = 2000;
/** The recogniser refuses less. */
const SHORTEST_SEC = 0.1;

/**
 * Turns the recorded tracks into `transcript.json`, going on from where an unfinished run stopped.
 * Without a recogniser or a sound it fails before anything has changed.
 */
export async function transcribeSession(
  sessionId: string,
  options: TranscribeOptions = {},
): Promise<TranscriptionProgress> {
  return runTranscription(sessionId, async (signal) => {
    const startedMs = Date.now();
    const work = await prepare(sessionId, options, signal);
    await setStatus(sessionId, 'processing');
    try {
      report(work);
      for (const track of work.tracks) await transcribeTrack(work, track);
      const transcript = await finish(work);
      return report(work, {
        finished: {
          utterances: transcript.utterances.length,
          language: transcript.language ?? 'unknown',
          durationMs: Date.now() - startedMs,
        },
      });
    } catch (error) {
      throw await giveUp(work, error);
    }
  });
}

async function prepare(
  sessionId: string,
  { language, source = 'both', restart }: TranscribeOptions,
  signal: AbortSignal,
): Promise<Work> {
  const recogniser = await chooseRecogniser();
  const tracks = await joinTracks(sessionId, source);
  const totalSec = tracks.reduce((sum, { durationSec }) => sum + durationSec, 0);
  const asked = await spokenLanguage(sessionId, language);
  if (language) rememberLanguage(language);

  const stored = await readStored(sessionId);
  // Also then a finished text stays until there is another.
  const start = startingPoint(restart && stored?.progress ? null : stored, totalSec);
  return {
    sessionId,
    signal,
    recogniser,
    asked,
    tracks,
    totalSec,
    start,
    doneSec: Math.min(start.startSec, totalSec),
    utterances: start.kept,
    // Tasks and notes name utterances of the old text; no new one may pass for those.
    nextNumber:
      largestNumber(
        'u',
        (stored?.utterances ?? []).map(({ id }) => id),
      ) + 1,
    language: start.kept.length > 0 ? stored?.language : undefined,
    lastCheckpointMs: 0,
  };
}

async function joinTracks(sessionId: string, source: Track | 'both'): Promise<PlacedTrack[]> {
  const tracks: PlacedTrack[] = [];
  let axisSec = 0;
  for (const track of source === 'both' ? (['mic', 'system'] as const) : [source]) {
    const joined = await concatSourceWav(sessionId, track);
    if (!joined) continue;
    const { path, durationSec } = joined;
    tracks.push({ track, wavPath: path, axisSec, durationSec });
    axisSec += durationSec;
  }
  if (tracks.length === 0) throw failure('no-sound', NOTHING_TO_TRANSCRIBE[source]);
  return tracks;
}

const NOTHING_TO_TRANSCRIBE = {
  mic: 'no mic chunks to transcribe',
  system: 'no system audio to transcribe',
  both: 'no audio to transcribe',
};

function rememberLanguage(language: LanguageCode): void {
  updateSettings((settings) =>
    settings.lastTranscribeLanguage === language
      ? undefined
      : { ...settings, lastTranscribeLanguage: language },
  ).catch(() => {});
}

async function readStored(sessionId: string): Promise<Transcript | null> {
  const path = transcriptPath(sessionId);
  await flushCoalescedWrites(path);
  try {
    return await readTranscript(sessionId);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code) throw error;
    await copyAside(path); // a damaged transcript must not keep the session from getting a new one
    return null;
  }
}

async function transcribeTrack(work: Work, placed: PlacedTrack): Promise<void> {
  work.signal.throwIfAborted();
  const { track, axisSec, durationSec, wavPath } = placed;
  const fromSec = Math.max(0, work.doneSec - axisSec);
  if (durationSec - fromSec >= SHORTEST_SEC) await recogniseFrom(work, placed, fromSec);

  const isOfTrack = ({ speakerId }: Utterance) => speakerId === SPEAKER_OF[track].id;
  const repaired = await repairLoops(work.utterances.filter(isOfTrack), {
    wavPath,
    recogniser: work.recogniser,
    language: work.asked,
    signal: work.signal,
    firstNumber:
      largestNumber(
        'r',
        work.utterances.map(({ id }) => id),
      ) + 1,
  });
  work.utterances = [...work.utterances.filter((one) => !isOfTrack(one)), ...repaired];
  work.doneSec = Math.max(work.doneSec, axisSec + durationSec);
}

async function recogniseFrom(work: Work, placed: PlacedTrack, fromSec: number): Promise<void> {
  const { sessionId, recogniser, asked, signal, utterances: before, nextNumber, doneSec } = work;
  const { track, axisSec, durationSec } = placed;
  const rest = fromSec > 0 ? cachePath(sessionId, 'rest.wav') : null;
  if (rest) await sliceWav(placed.wavPath, fromSec, durationSec, rest);
  const startOver = () => {
    Object.assign(work, { utterances: [...before], nextNumber, doneSec });
  };
  try {
    startOver();
    const recognised = await recogniser.recognise({
      wavPath: rest ?? placed.wavPath,
      language: asked,
      signal,
      onRestart: startOver,
      onSegment(reported) {
        const segment = later(reported, fromSec);
        addUtterance(work, track, segment);
        // The last segment may reach over the end of the sound.
        work.doneSec = Math.max(work.doneSec, axisSec + Math.min(segment.endSec, durationSec));
        report(work, { segment });
        saveCheckpoint(work);
      },
    });
    // The same once more, exact and without what the program took back.
    const { doneSec: reached } = work;
    startOver();
    work.doneSec = reached;
    for (const segment of recognised.segments) addUtterance(work, track, later(segment, fromSec));
    if (recognised.segments.length > 0) work.language ??= recognised.language;
  } finally {
    if (rest) await rm(rest, { force: true });
  }
}

function addUtterance(work: Work, track: Track, segment: Segment): void {
  const { live, kept } = work.start;
  const replacesLive = live.length > 0 || kept.some(({ kind }) => kind === 'final');
  work.utterances.push({
    id: `u${work.nextNumber++}`,
    speakerId: SPEAKER_OF[track].id,
    ...segment,
    ...(replacesLive && { kind: 'final' }),
  });
}

// ---- What is written

function saveCheckpoint(work: Work): void {
  const now = Date.now();
  if (!work.start.savesCheckpoints || now - work.lastCheckpointMs < CHECKPOINT_EVERY_MS) return;
  work.lastCheckpointMs = now;
  const { doneSec, totalSec } = work;
  const transcript = transcriptOf(work, [...work.utterances, ...liveAhead(work)]);
  const text = serializeSessionFile('transcript.json', {
    ...transcript,
    progress: { doneSec, totalSec },
  });
  coalescedAtomicWrite(transcriptPath(work.sessionId), text).catch(() => {});
}

/** The text written while recording that the run has not come to yet. */
function liveAhead({ start, tracks, doneSec }: Work): Utterance[] {
  const reachedSec = new Map(
    tracks.map(({ track, axisSec }) => [SPEAKER_OF[track].id, doneSec - axisSec]),
  );
  return start.live.filter(
    ({ speakerId, startSec }) => startSec >= (reachedSec.get(speakerId) ?? 0),
  );
}

async function finish(work: Work): Promise<Transcript> {
  const { sessionId, tracks, utterances, totalSec } = work;
  const transcript = transcriptOf(work, utterances);
  const said = (track: Track) =>
    transcript.utterances.filter(({ speakerId }) => speakerId === SPEAKER_OF[track].id);
  const playbackHint = findEcho(said('mic'), said('system'));
  if (playbackHint) transcript.playbackHint = playbackHint;
  transcript.language ??= 'unknown';

  const path = transcriptPath(sessionId);
  const text = serializeSessionFile('transcript.json', transcript);
  await flushCoalescedWrites(path);
  await inTurn(path, () => atomicWriteFile(path, text));
  await buildTimeline(sessionId).catch(() => {});
  await setStatus(sessionId, 'ready');
  work.doneSec = totalSec;
  const mic = tracks.find(({ track }) => track === 'mic');
  if (mic) movePointOfLive(sessionId, mic.durationSec);
  return transcript;
}

function transcriptOf(work: Work, utterances: Utterance[]): Transcript {
  return {
    schemaVersion: SCHEMA_VERSION,
    sessionId: work.sessionId,
    language: work.language,
    speakers: work.tracks.map(({ track }) => SPEAKER_OF[track]),
    utterances: utterances.toSorted((a, b) => a.startSec - b.startSec),
  };
}

/** Keeps what was done, and answers the error to raise. */
async function giveUp(work: Work, error: unknown): Promise<Error> {
  const { sessionId, signal, recogniser } = work;
  const isCancelled = signal.aborted;
  const message = messageOf(isCancelled ? failure('cancelled') : error);
  if (work.doneSec > work.start.startSec) {
    work.lastCheckpointMs = 0;
    saveCheckpoint(work);
  }
  await flushCoalescedWrites(transcriptPath(sessionId));
  await setStatus(sessionId, isCancelled ? 'ready' : 'error').catch(() => {});
  if (!isCancelled) {
    const { engine, model } = recogniser;
    await writeLastErrorLog({ sessionId, engine, model, error: message, stderr: stderrOf(error) });
  }
  reportTranscription({ sessionId, doneSec: 0, totalSec: 0, error: message });
  return new Error(message);
}

/** A recording that runs keeps its own status. */
async function setStatus(sessionId: string, status: SessionStatus): Promise<void> {
  if (isInUse(sessionId, 'recording')) return;
  await updateSessionRecord(sessionId, (session) => ({ ...session, status }));
}

function report(
  { sessionId, doneSec, totalSec }: Work,
  more: Partial<TranscriptionProgress> = {},
): TranscriptionProgress {
  const progress = { sessionId, doneSec, totalSec, ...more };
  reportTranscription(progress);
  return progress;
}
