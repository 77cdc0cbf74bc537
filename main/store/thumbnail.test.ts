import { access, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { readSession } from './sessions';
import { writeSession } from './testSessions';
import { setThumbnail } from './thumbnail';

const sessionId = 'covered';
let folder: string;
let png: Buffer;

beforeAll(async () => {
  const create = { width: 32, height: 18, channels: 3, background: '#134e4a' } as const;
  png = await sharp({ create }).png().toBuffer();
  folder = await writeSession(sessionId, {}, { 'screenshots/000000.jpg': '' });
  await writeFile(join(folder, 'screenshots/000000.jpg'), png);
});

test('a picture of the recording, an image or none is the cover, always as a JPEG', async () => {
  const cover = join(folder, 'thumbnail.jpg');
  const screenshotPath = '/screenshots/000000.jpg';
  expect(await setThumbnail({ sessionId, source: 'frame', screenshotPath })).toBe('thumbnail.jpg');
  expect((await sharp(await readFile(cover)).metadata()).format).toBe('jpeg');
  expect((await readSession(sessionId)).thumbnail).toEqual({
    kind: 'frame',
    screenshotPath: 'screenshots/000000.jpg',
  });

  const pngDataUrl = ` data:image/png;base64,${png.toString('base64')}`;
  await setThumbnail({ sessionId, source: 'upload', pngDataUrl });
  expect((await readSession(sessionId)).thumbnail).toEqual({ kind: 'upload' });

  expect(await setThumbnail({ sessionId, source: 'default' })).toBeNull();
  expect((await readSession(sessionId)).thumbnail).toBeUndefined();
  await expect(access(cover)).rejects.toThrow('ENOENT');
});

test.each([
  { source: 'frame' as const, screenshotPath: '../../settings.json', message: 'path escape' },
  { source: 'frame' as const, screenshotPath: '%2e%2e/x.jpg', message: 'path escape' },
  { source: 'frame' as const, screenshotPath: 'session.json', message: 'unsupported' },
  {
    source: 'upload' as const,
    pngDataUrl: 'data:image/gif;base64,R0lGODlh',
    message: 'PNG or JPEG',
  },
  { source: 'upload' as const, pngDataUrl: 'data:image/png;base64,AAAA', message: 'decode' },
  {
    source: 'upload' as const,
    pngDataUrl: `data:image/png;base64,${Buffer.alloc(8 * 1024 * 1024 + 1).toString('base64')}`,
    message: 'too large',
  },
])('$source is refused: $message', async ({ message, ...cover }) => {
  await expect(setThumbnail({ sessionId, ...cover })).rejects.toThrow(message);
  await expect(access(join(folder, 'thumbnail.jpg'))).rejects.toThrow('ENOENT');
});
