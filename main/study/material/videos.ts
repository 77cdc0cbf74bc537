import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { BUILD } from '../../../shared/build';
import { failure } from '../../../shared/failures';
import { messageOf } from '../../../shared/messageOf';
import { aiWorker } from '../../ai/worker';
import { getSettings } from '../../core/settings';
import { cut } from '../../store/foundations';
import { type CaptionTrack, groupCaptions, parseCaptions, pickTrack } from './captions';
import {
  type CourseTarget,
  type DeckResult,
  finishDeck,
  LONGEST_TITLE,
  type Passage,
  writeStudySession,
} from './studySessions';

/** For all that is asked about a video together, and for its captions. */
const TIMEOUT_MS = 30_000;
/** The captions of a whole day are shorter. */
const LONGEST_ANSWER = 32 * 1024 ** 2;
const ATTEMPTS = 2;

/** The site tells its own apps about a video; some videos only one of them. */
const CLIENTS = [
  {
    client: {
      clientName: 'ANDROID',
      clientVersion: '20.10.38',
      androidSdkVersion: 30,
      hl: 'en',
    },
    userAgent: 'com.google.android.youtube/20.10.38 (Linux; U; Android 11) gzip',
  },
  {
    client: {
      clientName: 'IOS',
      clientVersion: '20.10.4',
      deviceModel: 'iPhone16,2',
      hl: 'en',
    },
    userAgent: 'com.google.ios.youtube/20.10.4 (iPhone16,2; U; CPU iOS 17_5_1 like Mac OS X;)',
  },
];

/** What is read of the site's answer, in which anything may be missing. */
interface PlayerAnswer {
  playabilityStatus?: { status?: string };
  captions?: { playerCaptionsTracklistRenderer?: { captionTracks?: CaptionTrack[] } };
  videoDetails?: { title?: string; lengthSeconds?: number | string };
}

export async function fetchYoutubeVideoInfo(
  videoId: string,
): Promise<{ title: string; lengthSeconds: number }> {
  const { videoDetails } = await askPlayer(videoId, () => true);
  return {
    title: cut(String(videoDetails?.title ?? ''), LONGEST_TITLE),
    lengthSeconds: Number(videoDetails?.lengthSeconds) || 0,
  };
}

/** Makes a study session of a video's captions. Neither its sound nor its pictures are fetched. */
export async function addYoutubeStudyMaterial({
  videoId,
  title = '',
  ...course
}: CourseTarget & { videoId: string; title?: string }): Promise<
  DeckResult & { videoTitle: string }
> {
  aiWorker.assertModelConfigured();
  const { lastRecordLanguage, languages } = await getSettings();
  const video = await fetchYoutubeTranscript(videoId, [lastRecordLanguage ?? '', ...languages]);
  const videoTitle = title.trim() || video.title || 'YouTube';
  const passages = groupCaptions(video.captions);
  const about = { videoId, title: videoTitle, languageCode: video.languageCode };
  const deck = await finishDeck(course, () =>
    writeStudySession(videoTitle, passages, 'Lecture', {
      durationSec: Math.ceil(passages.at(-1)!.endSec),
      addFiles: (folder) => writeFile(join(folder, 'youtube.json'), JSON.stringify(about, null, 2)),
    }),
  );
  return { ...deck, videoTitle };
}

async function fetchYoutubeTranscript(
  videoId: string,
  preferredLangs: string[],
): Promise<{ title: string; languageCode?: string; captions: Passage[] }> {
  const answer = await askPlayer(videoId, (answer) => tracksOf(answer).length > 0);
  const track = pickTrack(tracksOf(answer), preferredLangs);
  if (!track) throw failure('youtube-no-captions');
  const captions = await fetchCaptions(track.baseUrl!);
  if (captions.length === 0) throw failure('youtube-no-captions');
  return {
    title: String(answer.videoDetails?.title ?? ''),
    languageCode: track.languageCode,
    captions,
  };
}

function tracksOf({ captions }: PlayerAnswer): CaptionTrack[] {
  return captions?.playerCaptionsTracklistRenderer?.captionTracks ?? [];
}

/** The first answer that has what is wanted; else the last one for a video that can be played. */
async function askPlayer(
  videoId: string,
  isWanted: (answer: PlayerAnswer) => boolean,
): Promise<PlayerAnswer> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  let playable: PlayerAnswer | undefined;
  for (const { client, userAgent } of CLIENTS) {
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      const answer = await askPlayerOnce(videoId, client, userAgent, signal);
      const status = answer?.playabilityStatus?.status ?? 'OK';
      if (status !== 'OK') console.error(`[youtube] ${client.clientName} playability: ${status}`);
      if (!answer || status !== 'OK') continue;
      if (isWanted(answer)) return answer;
      playable = answer;
      break;
    }
  }
  if (!playable) throw failure('youtube-fetch-failed');
  return playable;
}

async function askPlayerOnce(
  videoId: string,
  client: (typeof CLIENTS)[number]['client'],
  userAgent: string,
  signal: AbortSignal,
): Promise<PlayerAnswer | null> {
  const site = process.env.ORBELO_VIDEO_SITE || BUILD.videoSite;
  try {
    const response = await fetch(`${site}/youtubei/v1/player`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'user-agent': userAgent },
      body: JSON.stringify({ context: { client }, videoId }),
      signal,
    });
    if (response.ok) return JSON.parse(await readText(response));
    console.error(`[youtube] ${client.clientName} player status ${response.status}`);
  } catch (error) {
    console.error(`[youtube] ${client.clientName} player request failed: ${messageOf(error)}`);
  }
  return null;
}

async function fetchCaptions(baseUrl: string): Promise<Passage[]> {
  const url = `${baseUrl}${baseUrl.includes('?') ? '&' : '?'}fmt=json3`;
  try {
    const response = await fetch(url, {
      headers: { 'user-agent': CLIENTS[0]!.userAgent },
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (!response.ok) throw new Error(`status ${response.status}`);
    return parseCaptions(await readText(response));
  } catch (error) {
    console.error(`[youtube] caption request failed: ${messageOf(error)}`);
    throw failure('youtube-fetch-failed', messageOf(error));
  }
}

/** An answer that doesn't end would fill the memory. */
async function readText(response: Response): Promise<string> {
  const pieces: Uint8Array[] = [];
  let bytes = 0;
  for await (const piece of response.body ?? []) {
    bytes += piece.length;
    if (bytes > LONGEST_ANSWER) throw new Error('the answer does not end');
    pieces.push(piece);
  }
  return new TextDecoder().decode(Buffer.concat(pieces));
}
