import { mkdir, readdir, readFile, rmdir, stat, truncate, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ALL_FORMATS, FilePathSource, Input } from 'mediabunny';
import { expect, test, vi } from 'vitest';
import { sessionDir } from '../../store/foundations';
import { writeSession } from '../../store/testSessions';
import { makeSeekable } from './seekableVideo';
import {
  appendVideoChunk,
  finishVideo,
  nextVideoSegment,
  noteVideoSegment,
  noteVideoStop,
  readVideoManifest,
  startVideo,
} from './video';

// In the program this runs in a process of its own.
vi.mock('./videoHelper', () => ({
  openVideoHelper: () => ({ makeSeekable, close() {} }),
}));

/** Three seconds as the browser's recorder wrote them. */
const recorded = readFile(new URL('./testRecorder.webm', import.meta.url));

function note(sessionId: string, segment: number, startSec: number) {
  noteVideoSegment(sessionId, segment, startSec, 'Slides', 'window:7:0', 'video/webm;codecs=vp9');
}

function videoFile(sessionId: string, name: string) {
  return join(sessionDir(sessionId), 'video', name);
}

/** Looks up the duration and a picture as a player would. */
async function durationInFile(path: string): Promise<number | null> {
  const input = new Input({ source: new FilePathSource(path), formats: ALL_FORMATS });
  const duration = await input.getDurationFromMetadata();
  input.dispose();
  return duration;
}

test('the end waits for the last bytes, and every segment gets its duration', async () => {
  await writeSession('s1');
  await startVideo('s1');
  expect(await nextVideoSegment('s1')).toBe(0);
  const bytes = new Uint8Array(await recorded).buffer;
  note('s1', 0, 0.4);
  // As on a full disk, the first bytes find no room at once.
  await mkdir(videoFile('s1', 'seg-000.webm'));
  appendVideoChunk('s1', 0, bytes.slice(0, 5000));
  noteVideoStop('s1', 4.1);
  note('s1', 2, 3.5); // the switch to 1 failed
  await vi.waitFor(async () =>
    expect(await readFile(videoFile('s1', 'manifest.json'), 'utf8')).toContain('seg-002'),
  );
  await rmdir(videoFile('s1', 'seg-000.webm'));
  const finished = finishVideo('s1');
  appendVideoChunk('s1', 0, bytes.slice(5000), true);
  appendVideoChunk('s1', 2, new ArrayBuffer(0), true);
  await finished;

  expect(await readVideoManifest('s1')).toEqual({
    schemaVersion: 1,
    mimeType: 'video/webm;codecs=vp9',
    segments: [
      {
        file: 'seg-000.webm',
        startSec: 0.4,
        sourceName: 'Slides',
        sourceId: 'window:7:0',
        durationSec: expect.closeTo(3.7),
      },
    ],
  });
  expect(await durationInFile(videoFile('s1', 'seg-000.webm'))).toBeCloseTo(3.7);
  expect(appendVideoChunk('s1', 0, bytes)).toEqual({ ok: false });
  await startVideo('s1');
  expect(await nextVideoSegment('s1')).toBe(1);
  expect(await finishVideo('s1')).toBe(true);

  await writeSession('empty');
  await startVideo('empty');
  note('empty', 0, 0.4);
  appendVideoChunk('empty', 0, new ArrayBuffer(0), true);
  expect(await finishVideo('empty')).toBe(false);
});

test('a crash leaves a file that is completed when someone asks for it', async () => {
  const segment = { startSec: 0, sourceName: 'x', sourceId: 'x' };
  const manifest = {
    schemaVersion: 1,
    mimeType: 'video/webm',
    segments: ['seg-003.webm', 'seg-004.webm', 'seg-000.mp4'].map((file) => ({ file, ...segment })),
  };
  await writeSession('s2', {}, { 'video/manifest.json': manifest, 'video/seg-000.mp4': 'x' });
  const path = videoFile('s2', 'seg-003.webm');
  await writeFile(path, await recorded);
  await truncate(path, Math.round((await stat(path)).size * 0.7));
  expect(await durationInFile(path)).toBeNull();

  const [read] = await Promise.all([readVideoManifest('s2'), readVideoManifest('s2')]);
  expect(read?.segments.map(({ file }) => file)).toEqual(['seg-003.webm', 'seg-000.mp4']);
  expect(read?.segments[0]?.durationSec).toBeGreaterThan(1.5);
  expect(await durationInFile(path)).toBe(read?.segments[0]?.durationSec);
  expect(await nextVideoSegment('s2')).toBe(4);

  const broken = videoFile('s2', 'broken.webm');
  await writeFile(broken, 'not a video');
  await expect(makeSeekable(broken)).rejects.toThrow();
  expect(await readFile(broken, 'utf8')).toBe('not a video');
  expect((await readdir(videoFile('s2', ''))).filter((name) => name.endsWith('.tmp'))).toEqual([]);
});
