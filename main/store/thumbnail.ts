import { rm, stat } from 'node:fs/promises';
import { join, normalize, sep } from 'node:path';
import type { ChannelRequest } from '../../shared/contracts';
import { SESSION_THUMBNAIL_FILE, type SessionThumbnail } from '../../shared/session';
import { atomicWriteFile } from '../core/files';
import { sessionDir } from './foundations';
import { updateSessionRecord } from './sessionFolder';
import { readSession } from './sessions';

const MOST_IMAGE_BYTES = 8 * 1024 * 1024;
const JPEG_QUALITY = 88;

/** Gives a session its cover, or the first picture back. Answers the cover's file, if it has one. */
export async function setThumbnail(
  cover: ChannelRequest<'sessions:setThumbnail'>,
): Promise<string | null> {
  const { sessionId } = cover;
  const path = join(sessionDir(sessionId), SESSION_THUMBNAIL_FILE);
  // A session whose record can't say how its cover was made keeps the one it has.
  await readSession(sessionId);
  if (cover.source === 'default') {
    await record(sessionId, undefined);
    await rm(path, { force: true });
    return null;
  }
  if (cover.source === 'frame') {
    const screenshotPath = cover.screenshotPath.replace(/^\/+/, '');
    await atomicWriteFile(path, await frameAsJpeg(sessionId, screenshotPath));
    await record(sessionId, { kind: 'frame', screenshotPath });
  } else {
    await atomicWriteFile(path, await decodeDataUrl(cover.pngDataUrl));
    await record(
      sessionId,
      cover.source === 'generated'
        ? { kind: 'generated', backgroundColor: cover.backgroundColor }
        : { kind: 'upload' },
    );
  }
  return SESSION_THUMBNAIL_FILE;
}

function record(sessionId: string, thumbnail: SessionThumbnail | undefined) {
  return updateSessionRecord(sessionId, (session) => ({ ...session, thumbnail }));
}

async function frameAsJpeg(sessionId: string, screenshotPath: string): Promise<Buffer> {
  const folder = sessionDir(sessionId);
  const path = normalize(join(folder, decodeURIComponent(screenshotPath)));
  if (!path.startsWith(folder + sep)) throw new Error('refused: path escape');
  if (!(await stat(path)).isFile()) throw new Error('screenshot not found');
  if (!/\.(jpe?g|png)$/i.test(path)) throw new Error('unsupported screenshot type');
  return asJpeg(path, 'could not read screenshot');
}

export async function decodeDataUrl(dataUrl: string): Promise<Buffer> {
  const [, base64] = /^data:image\/(?:png|jpe?g);base64,(.*)$/s.exec(dataUrl.trim()) ?? [];
  if (base64 === undefined) throw new Error('expected a PNG or JPEG data URL');
  const image = Buffer.from(base64, 'base64');
  if (image.length === 0) throw new Error('empty image data');
  if (image.length > MOST_IMAGE_BYTES) throw new Error('image too large (max 8 MB)');
  return asJpeg(image, 'could not decode image');
}

async function asJpeg(image: string | Buffer, problem: string): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  try {
    return await sharp(image).rotate().jpeg({ quality: JPEG_QUALITY }).toBuffer();
  } catch (error) {
    throw new Error(problem, { cause: error });
  }
}
