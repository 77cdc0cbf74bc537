import { mkdir, readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { platform } from '../../platform';
import type { ChannelReply, ChannelRequest } from '../../shared/contracts';
import { failure } from '../../shared/failures';
import { SCHEMA_VERSION, type Session } from '../../shared/session';
import { serializeSessionFile } from '../../shared/sessionFiles';
import { atomicWriteFile } from '../core/files';
import { cut, sessionDir, sessionsRoot } from '../store/foundations';
import { newSessionId, rebuildTimeline, trackDir, UNFINISHED } from '../store/sessionFolder';
import { sampleFrames } from './capture/importedFrames';
import type { MediaTracks } from './capture/mediaTracks';
import { storeImportedVideo } from './capture/video';
import { openVideoHelper } from './capture/videoHelper';
import { chunkPath } from './sound/chunks';
import { convertToWav } from './sound/converter';
import { wavSeconds } from './sound/wav';

export const MEDIA_EXTENSIONS = 'mp4 mov m4a mp3 aac caf aiff aif wav'.split(' ');
const WITH_VIDEO = ['.mp4', '.mov'];

const SHORTEST_SEC = 0.1;
const NO_SOUND = 'no audio found in the file (it may be video-only or an unsupported codec)';

/** What the user is offered before an import. */
export async function probeImportMedia(
  filePath: string,
): Promise<ChannelReply<'session:probeMedia'>> {
  assertSupported(filePath);
  const times = await stat(filePath).then(
    ({ birthtimeMs, mtimeMs }) => [birthtimeMs, mtimeMs].filter((ms) => ms > 0),
    () => [],
  );
  return {
    suggestedTitle: titleOf(filePath),
    fileDate: times.length > 0 ? new Date(Math.min(...times)).toISOString() : null,
  };
}

/**
 * Makes a session of a sound or video file. It appears whole: its folder gets its name only when all
 * is in it. Its pictures follow.
 */
export async function importMediaSession(
  filePath: string,
  options: Omit<ChannelRequest<'session:importMedia'>, 'filePath'> = {},
  {
    id = newSessionId(),
    addFiles,
  }: { id?: string; addFiles?: (folder: string) => Promise<void> } = {},
): Promise<ChannelReply<'session:importMedia'>> {
  assertSupported(filePath);
  const unfinished = `${UNFINISHED}${id}`;
  const path = sessionDir(id);
  await mkdir(trackDir(unfinished, 'mic'), { recursive: true });
  try {
    const tracks = await tracksOf(filePath);
    const durationSec = tracks.hasSound ? await importSound(filePath, unfinished) : 0;
    if (durationSec < SHORTEST_SEC) throw failure('media-silent', NO_SOUND);
    const { videoSec } = tracks;
    // A file that was cut off may hold its pictures without their length.
    const hasVideo = videoSec !== null;
    if (hasVideo) await storeImportedVideo(unfinished, filePath, videoSec || durationSec);

    const record = importedSession(id, durationSec, hasVideo, {
      ...options,
      title: options.title?.trim() || titleOf(filePath),
    });
    await atomicWriteFile(
      join(sessionDir(unfinished), 'session.json'),
      serializeSessionFile('session.json', record),
    );
    await addFiles?.(sessionDir(unfinished));
    await rename(sessionDir(unfinished), path);
    rebuildTimeline(id);
    if (hasVideo) {
      sampleFrames(id).catch((error) => console.error(`[import] ${id}: ${error}`));
    }
    return { id, path, durationSec };
  } catch (error) {
    await rm(sessionDir(unfinished), { recursive: true, force: true });
    throw error;
  }
}

/** What imports left behind that the program's end cut off. */
export async function removeUnfinishedImports(): Promise<void> {
  for (const name of await readdir(sessionsRoot()).catch(() => [])) {
    if (name.startsWith(UNFINISHED)) {
      await rm(join(sessionsRoot(), name), { recursive: true, force: true });
    }
  }
}

function assertSupported(filePath: string): void {
  const extension = extname(filePath).toLowerCase();
  if (!MEDIA_EXTENSIONS.includes(extension.slice(1))) {
    throw failure('media-unsupported', `unsupported file type: ${extension || '(none)'}`);
  }
}

/** "team_sync-2.m4a" is "team sync 2". */
function titleOf(filePath: string): string {
  const name = basename(filePath, extname(filePath));
  return name.replace(/[_-]+/g, ' ').trim() || 'Imported recording';
}

/** A file whose headers can't be read may still hold sound. */
async function tracksOf(filePath: string): Promise<MediaTracks> {
  const soundAlone = { hasSound: true, videoSec: null };
  if (!WITH_VIDEO.includes(extname(filePath).toLowerCase())) return soundAlone;
  const helper = openVideoHelper();
  try {
    return await helper.readMediaTracks(filePath);
  } catch {
    return soundAlone;
  } finally {
    helper.close();
  }
}

/** The sound becomes the microphone's one chunk. Answers its length. */
async function importSound(filePath: string, sessionId: string): Promise<number> {
  const chunk = chunkPath(sessionId, 'mic', 0);
  await convertToWav(filePath, chunk);
  return wavSeconds((await stat(chunk)).size);
}

function importedSession(
  id: string,
  durationSec: number,
  hasVideo: boolean,
  {
    title,
    language,
    startedAt,
    space = 'business',
  }: Omit<ChannelRequest<'session:importMedia'>, 'filePath'> & { title: string },
): Session {
  const chosenMs = Date.parse(startedAt ?? '');
  const startedMs = Number.isNaN(chosenMs) ? Date.now() - durationSec * 1000 : chosenMs;
  return {
    schemaVersion: SCHEMA_VERSION,
    id,
    title: cut(title, 512),
    startedAt: new Date(startedMs).toISOString(),
    endedAt: new Date(startedMs + durationSec * 1000).toISOString(),
    status: 'ready',
    sources: hasVideo ? ['imported', 'video'] : ['imported'],
    producedBy: `orbelo@${platform.app.version}`,
    ...(language && { language }),
    space,
  };
}
