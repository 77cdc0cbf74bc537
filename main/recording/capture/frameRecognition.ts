import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { rm, writeFile } from 'node:fs/promises';
import { join, normalize, sep } from 'node:path';
import { text } from 'node:stream/consumers';
import { platform } from '../../../platform';
import { helperInstalled, startHelper } from '../../core/helperPrograms';
import { SESSION_ID_RE, sessionDir } from '../../store/foundations';
import { type Box, pickBoxAt, pickNameFromOcr, type RecognisedLine } from './framePicks';

// Hints for whoever tags a person in a picture. Only macOS has the program that reads pictures;
// elsewhere, and after any failure, there is no hint.

interface Point {
  x: number;
  y: number;
}
type InScreenshot = Point & { sessionId: string; screenshotPath: string };
type InImage = Point & { jpegBase64: string };

const MOST_FRAME_BYTES = 12_000_000;
/** Of the picture: what is looked at once more when nobody was found in the whole. */
const CROP = { w: 0.5, h: 0.55 };
const CROP_QUALITY = 85;

export const ocrNameAtPoint = (at: InScreenshot) => withScreenshot(at, nameAt);
export const ocrNameAtImage = (at: InImage) => withFrame(at, nameAt);
export const personBoxAtPoint = (at: InScreenshot) => withScreenshot(at, personAt);
export const personBoxAtImage = (at: InImage) => withFrame(at, personAt);

type Look<T> = (path: string, at: Point) => Promise<T | null>;

async function withScreenshot<T>(at: InScreenshot, look: Look<T>): Promise<T | null> {
  const path = resolveScreenshot(at.sessionId, at.screenshotPath);
  return path && helperInstalled('visionocr') ? look(path, at).catch(() => null) : null;
}

async function withFrame<T>(at: InImage, look: Look<T>): Promise<T | null> {
  if (!helperInstalled('visionocr')) return null;
  const jpeg = Buffer.from(at.jpegBase64, 'base64');
  if (jpeg.length === 0 || jpeg.length > MOST_FRAME_BYTES) return null;
  return withTemporaryFile('frame', jpeg, (path) => look(path, at)).catch(() => null);
}

function resolveScreenshot(sessionId: string, screenshotPath: string): string | null {
  if (!SESSION_ID_RE.test(sessionId)) return null;
  const path = normalize(join(sessionDir(sessionId), screenshotPath));
  const isInside = path.startsWith(join(sessionDir(sessionId), 'screenshots') + sep);
  return isInside && path.endsWith('.jpg') ? path : null;
}

async function nameAt(path: string, { x, y }: Point): Promise<string | null> {
  const { lines } = await ask<{ lines: RecognisedLine[] }>([], path, 'lines');
  return pickNameFromOcr(lines, x, y);
}

async function personAt(path: string, at: Point): Promise<Box | null> {
  return pickBoxAt(await detectHumans(path), at.x, at.y) ?? (await personInCrop(path, at));
}

async function detectHumans(path: string): Promise<Box[]> {
  return (await ask<{ humans: Box[] }>(['--humans'], path, 'humans')).humans;
}

/** Small people in a large picture are found once they fill more of it. */
async function personInCrop(path: string, { x, y }: Point): Promise<Box | null> {
  const { default: sharp } = await import('sharp');
  const { width, height } = await sharp(path).metadata();
  const cropped = { width: Math.round(width * CROP.w), height: Math.round(height * CROP.h) };
  const within = (middle: number, size: number, all: number) =>
    Math.max(0, Math.min(all - size, Math.round(middle * all - size / 2)));
  const left = within(x, cropped.width, width);
  const top = within(y, cropped.height, height);
  const jpeg = await sharp(path)
    .extract({ left, top, ...cropped })
    .jpeg({ quality: CROP_QUALITY })
    .toBuffer();
  const box = await withTemporaryFile('crop', jpeg, async (crop) =>
    pickBoxAt(await detectHumans(crop), 0.5, 0.5),
  );
  return (
    box && {
      x: (left + box.x * cropped.width) / width,
      y: (top + box.y * cropped.height) / height,
      w: (box.w * cropped.width) / width,
      h: (box.h * cropped.height) / height,
    }
  );
}

/** The program hears a picture's path and answers with a line of JSON that holds this list. */
async function ask<T>(args: string[], path: string, list: string & keyof T): Promise<T> {
  const child = startHelper('visionocr', args, 'pipe');
  child.stderr.on('data', (words) => process.stderr.write(`[visionocr] ${words}`));
  child.stdin.on('error', () => {}); // it may end before it has heard everything
  child.stdin.end(`${path}\n`);
  const [output] = await Promise.all([text(child.stdout), once(child, 'close')]);
  for (const line of output.split('\n')) {
    try {
      const answer = JSON.parse(line);
      if (Array.isArray(answer?.[list])) return answer;
    } catch {
      // Not every line is an answer.
    }
  }
  return { [list]: [] } as T;
}

async function withTemporaryFile<T>(
  kind: string,
  content: Buffer,
  use: (path: string) => Promise<T>,
): Promise<T> {
  const name = `orbelo-${kind}-${randomBytes(6).toString('hex')}.jpg`;
  const path = join(platform.app.tempPath(), name);
  try {
    await writeFile(path, content);
    return await use(path);
  } finally {
    await rm(path, { force: true }).catch(() => {});
  }
}
