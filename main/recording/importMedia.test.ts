import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, readFile, stat, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import type { Session } from '../../shared/session';
import { parseSessionFile, VideoManifest } from '../../shared/sessionFiles';
import { sessionsRoot } from '../store/foundations';
import { writeSession } from '../store/testSessions';
import { sendCaptureCommand } from './capture/captureWindow';
import {
  frameTimes,
  onImportFramesDone,
  sampleMissedFrames,
  writeImportedFrame,
} from './capture/importedFrames';
import { readMediaTracks } from './capture/mediaTracks';
import { importMediaSession, probeImportMedia } from './importMedia';
import { listChunks } from './sound/chunks';

vi.mock('./capture/captureWindow', () => ({ sendCaptureCommand: vi.fn(async () => {}) }));
// In the program this runs in a process of its own.
vi.mock('./capture/videoHelper', () => ({
  openVideoHelper: () => ({ readMediaTracks, close() {} }),
}));

// A converter takes its time on a busy computer.
vi.setConfig({ testTimeout: 60_000 });

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-import-'));
  return () => execFileSync('rm', ['-r', folder]);
});

function ffmpeg(name: string, ...args: string[]): string {
  const path = join(folder, name);
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', ...args, path]);
  return path;
}

async function record(id: string) {
  return parseSessionFile(
    'session.json',
    await readFile(join(sessionsRoot(), id, 'session.json'), 'utf8'),
  );
}

test('a sound file becomes a session with one chunk, on the chosen date', async () => {
  const path = ffmpeg('team_sync-2.m4a', 'sine=440:d=2');
  await utimes(path, 1e9, 1e9);
  const probed = await probeImportMedia(path);
  expect(probed).toEqual({ suggestedTitle: 'team sync 2', fileDate: '2001-09-09T01:46:40.000Z' });

  const startedAt = '2024-05-17T12:00:00+02:00';
  const { id, durationSec } = await importMediaSession(path, { startedAt, title: ' ' });
  expect(durationSec).toBeCloseTo(2, 1);
  const [chunk, ...further] = await listChunks(id, 'mic');
  expect(further).toEqual([]);
  expect(chunk!.bytes).toBe(44 + Math.round(32_000 * durationSec));
  expect(await record(id)).toMatchObject({
    title: 'team sync 2',
    startedAt: '2024-05-17T10:00:00.000Z',
    endedAt: new Date(Date.parse(startedAt) + durationSec * 1000).toISOString(),
    status: 'ready',
    sources: ['imported'],
    space: 'business',
  });
});

test('a video keeps its picture, of which frames are taken at even distances', async () => {
  const path = ffmpeg('Talk.MP4', 'testsrc=s=64x48:r=1:d=40', '-f', 'lavfi', '-i', 'sine=d=40');
  vi.mocked(sendCaptureCommand).mockImplementationOnce(async (command) => {
    if (command.kind !== 'extractVideo') return;
    const jpeg = Uint8Array.of(0xff, 0xd8, 0xff, 0xd9).buffer;
    for (const index of command.timestamps.keys())
      await writeImportedFrame(command.sessionId, index, jpeg);
    await writeImportedFrame(command.sessionId, 9, new ArrayBuffer(4));
    onImportFramesDone(command.sessionId);
  });
  const { id, path: session } = await importMediaSession(path);
  expect((await stat(join(session, 'video/seg-000.mp4'))).size).toBe((await stat(path)).size);
  const manifest = JSON.parse(await readFile(join(session, 'video/manifest.json'), 'utf8'));
  expect(VideoManifest.parse(manifest).segments[0]!.durationSec).toBeCloseTo(40, 1);
  await vi.waitFor(
    async () =>
      expect(await record(id)).toMatchObject({
        sources: ['imported', 'video', 'screenshots'],
        screenshotIntervalSec: 15,
      }),
    20_000,
  );
  expect((await readdir(join(session, 'screenshots'))).sort()).toEqual([
    '000000.jpg',
    '000001.jpg',
    '000002.jpg',
  ]);
});

test('an import that the end of the program cut off gets its pictures later, once', async () => {
  const segment = { file: 'seg-000.mp4', startSec: 0, sourceName: 'x', sourceId: 'imported' };
  const manifest = {
    schemaVersion: 1,
    mimeType: 'video/mp4',
    segments: [{ ...segment, durationSec: 40 }],
  };
  const sources: Session['sources'] = ['imported', 'video'];
  await writeSession('cut-off', { sources }, { 'video/manifest.json': manifest });
  vi.mocked(sendCaptureCommand)
    .mockClear()
    .mockImplementation(async ({ sessionId }) => {
      await writeImportedFrame(sessionId, 0, Uint8Array.of(0xff, 0xd8, 0xff, 0xd9).buffer);
      onImportFramesDone(sessionId);
    });
  await sampleMissedFrames();
  expect(await record('cut-off')).toMatchObject({ sources: [...sources, 'screenshots'] });
  await sampleMissedFrames();
  expect(sendCaptureCommand).toHaveBeenCalledOnce();
});

test.each([
  { file: 'notes.mp3', fault: /^media-unreadable: afconvert failed: / },
  { file: 'silent.mp4', fault: /^media-silent: no audio found in the file/ },
  { file: 'notes.txt', fault: /^media-unsupported: .*\.txt$/ },
  { file: 'notes', fault: /^media-unsupported: / },
])('$file fails clearly and leaves nothing behind', async ({ file, fault }) => {
  const path = join(folder, file);
  if (file === 'silent.mp4') ffmpeg(file, 'testsrc=s=64x48:d=1');
  else await writeFile(path, 'Only words are in here.');
  const before = await readdir(sessionsRoot());
  await expect(importMediaSession(path)).rejects.toThrow(fault);
  expect(await readdir(sessionsRoot())).toEqual(before);
});

test.each([
  [40, 15, 3],
  [7200, 60, 120],
  [9000, 60, 120],
  [3601, 31, 117],
])('a video of %i s gives a frame every %i s, %i in all', (videoSec, intervalSec, count) => {
  const times = frameTimes(videoSec);
  expect([times.intervalSec, times.timestamps.length]).toEqual([intervalSec, count]);
  expect(times.timestamps.at(-1)).toBeLessThan(videoSec);
});
