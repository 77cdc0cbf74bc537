import { access } from 'node:fs/promises';
import { relative, sep } from 'node:path';
import { platform } from '../../../platform';
import type { ChannelReply, ChannelRequest } from '../../../shared/contracts';
import { emitEvent, registerHandler } from '../../core/ipc';
import {
  concatSourceWav,
  hasAudioChunks,
  mixSessionAudio,
} from '../../recording/sound/joinedSound';
import { transcribeSession } from '../../recording/transcription/transcribe';
import { readTranscript } from '../../recording/transcription/transcriptFile';
import { onTranscriptionProgress } from '../../recording/transcription/transcriptionProgress';
import { cancelTranscription } from '../../recording/transcription/transcriptionRuns';
import { whisperLastErrorLogPath } from '../../recording/transcription/whisperErrorLog';
import { sessionDir } from '../../store/foundations';
import { readTimeline } from '../../store/timeline';

let forwardsProgress = false;

export function registerTranscriptionHandlers(): void {
  if (!forwardsProgress) {
    onTranscriptionProgress((progress) => emitEvent('transcription:progress', progress));
    forwardsProgress = true;
  }
  registerHandler('transcription:run', async ({ sessionId, ...options }) => {
    const { finished } = await transcribeSession(sessionId, options);
    return finished ?? { utterances: 0, language: 'unknown', durationMs: 0 };
  });
  registerHandler('transcription:cancel', ({ sessionId }) => ({
    cancelled: cancelTranscription(sessionId),
  }));
  registerHandler('transcription:get', async ({ sessionId }) => ({
    transcript: await transcriptForWindow(sessionId),
  }));
  registerHandler('whisper:revealLastErrorLog', revealLastErrorLog);
  registerHandler('audio:ensureConcat', ensureConcat);
  registerHandler('timeline:get', async ({ sessionId }) => {
    const timeline = await readTimeline(sessionId);
    return { timeline: timeline && { events: timeline.events } };
  });
}

async function transcriptForWindow(
  sessionId: string,
): Promise<ChannelReply<'transcription:get'>['transcript']> {
  const transcript = await readTranscript(sessionId);
  if (!transcript) return null;
  const { language, speakers, utterances, progress, playbackHint } = transcript;
  return {
    language,
    speakers,
    utterances: utterances.map(({ id, speakerId, startSec, endSec, text }) => {
      return { id, speakerId, startSec, endSec, text };
    }),
    progress,
    playbackHint,
  };
}

async function revealLastErrorLog(): Promise<ChannelReply<'whisper:revealLastErrorLog'>> {
  const path = whisperLastErrorLogPath();
  try {
    await access(path);
  } catch {
    return { revealed: false, path: null };
  }
  await platform.system.revealPath(path);
  return { revealed: true, path };
}

async function ensureConcat({
  sessionId,
  source,
}: ChannelRequest<'audio:ensureConcat'>): Promise<ChannelReply<'audio:ensureConcat'>> {
  const [mic, system] = await Promise.all([
    hasAudioChunks(sessionId, 'mic'),
    hasAudioChunks(sessionId, 'system'),
  ]);
  const wanted = source ?? (mic ? 'mic' : 'system');
  const joined =
    wanted === 'mixed'
      ? await mixSessionAudio(sessionId)
      : await concatSourceWav(sessionId, wanted);
  if (!joined) throw new Error(`no ${wanted} audio for this session`);
  const { path, durationSec, cached } = joined;
  return {
    relativePath: relative(sessionDir(sessionId), path).split(sep).join('/'),
    durationSec,
    cached,
    available: { mic, system },
  };
}
