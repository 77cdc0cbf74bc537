import { readdir } from 'node:fs/promises';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../../platform';
import type { CaptureSource } from '../../../platform/index';
import { events } from '../../../shared/events';
import * as ipc from '../../core/ipc';
import { writeSession } from '../../store/testSessions';
import type { ActiveRecording } from '../activeRecording';
import { restingClock } from '../recordingClock';
import {
  cancelPendingCaptureFallback,
  onCaptureFrame,
  onCaptureSourceLost,
  startCapture,
  stopCapture,
  switchScreenshotSource,
} from './captureRun';
import { resolveSource } from './captureSources';
import { sendCaptureCommand } from './captureWindow';
import { reduceScreenshots, screenshotsDir } from './screenshots';

vi.mock('./captureWindow', () => ({ sendCaptureCommand: vi.fn(async () => {}) }));
const send = vi.mocked(sendCaptureCommand);
const emit = vi.spyOn(ipc, 'emitEvent');
const source = (id: string, name: string): CaptureSource => ({ id, name, thumbnail: '' });
let sources: CaptureSource[];

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  sources = [source('screen:1:0', 'Entire screen'), source('window:7:0', 'Slides')];
  vi.spyOn(platform.screens, 'sources').mockImplementation(async () => sources);
});
afterEach(async () => {
  await stopCapture();
  vi.clearAllMocks();
  vi.useRealTimers();
});

async function start(sessionId: string, changes: Partial<ActiveRecording> = {}) {
  await writeSession(sessionId);
  const recording = {
    sessionId,
    clock: restingClock(),
    frames: true,
    video: false,
    camera: false,
    sourceId: 'window:7:0',
    maxWidth: null,
    intervalSec: 1,
    crop: null,
    quality: 'detailed',
    ...changes,
  } as ActiveRecording;
  await startCapture(recording, await resolveSource(recording));
  return recording;
}

async function picture(text: string): Promise<ArrayBuffer> {
  const svg = `<svg width="640" height="360"><rect width="640" height="360" fill="#fff"/>
    <text x="20" y="250" font-size="250">${text}</text></svg>`;
  return new Uint8Array(await sharp(Buffer.from(svg)).jpeg().toBuffer()).buffer;
}

function prompts() {
  return emit.mock.calls
    .filter(([name]) => name === 'recording:captureFallbackPending')
    .map(([, payload]) => events['recording:captureFallbackPending'].parse(payload))
    .map(({ active, reason }) => (active ? reason : 'cleared'));
}

test('a picture like the last one is dropped; after a while the user is asked, once', async () => {
  await start('s1');
  const [one, two] = [await picture('1'), await picture('2')];
  expect(await onCaptureFrame('s1', 0, one)).toBe('keep');
  expect(await onCaptureFrame('s1', 1, one)).toBe('drop');
  vi.advanceTimersByTime(7000);
  expect(await onCaptureFrame('s1', 8, one)).toBe('drop');
  expect(await onCaptureFrame('s1', 9, one)).toBe('drop');
  expect(prompts()).toEqual(['Slides stopped changing']);
  expect(await onCaptureFrame('s1', 10, two)).toBe('keep');
  expect(prompts()).toEqual(['Slides stopped changing', 'cleared']);
  expect(await readdir(screenshotsDir('s1'))).toEqual(['000000.jpg', '000010.jpg']);

  expect(await onCaptureFrame('s1', 11, new ArrayBuffer(8))).toBe('ignored');
  expect(await onCaptureFrame('other', 11, one)).toBe('ignored');
});

test('a resumed capture numbers on from where the recording is, past deleted duplicates', async () => {
  const recording = await start('s2');
  const one = await picture('1');
  for (const index of [0, 1, 2]) await onCaptureFrame('s2', index, one);
  await stopCapture();
  await startCapture(recording, await resolveSource(recording));
  expect(send.mock.lastCall?.[0]).toMatchObject({ kind: 'start', startIndex: 3 });
  await stopCapture();
  vi.advanceTimersByTime(90_000);
  recording.intervalSec = 10;
  await startCapture(recording, await resolveSource(recording));
  expect(send.mock.lastCall?.[0]).toMatchObject({ startIndex: 9, intervalMs: 10_000 });
});

test('a closed window gives way to the full screen, and the user is told', async () => {
  const recording = await start('s3', { crop: { x: 0, y: 0, width: 0.5, height: 0.5 } });
  sources = sources.slice(0, 1);
  await onCaptureSourceLost('s3', 'Slides');
  await onCaptureSourceLost('s3', 'Slides'); // told again, late
  expect(send.mock.lastCall?.[0]).toMatchObject({ kind: 'setSource', sourceId: 'screen:1:0' });
  expect(prompts()).toEqual(['Slides closed — capturing full screen instead']);
  expect(recording).toMatchObject({ sourceId: null, crop: null });

  await onCaptureSourceLost('s3', 'Entire screen');
  expect(cancelPendingCaptureFallback()).toEqual({ ok: true });
  await onCaptureSourceLost('s3', 'Entire screen');
  expect(prompts().slice(1)).toEqual(['the capture source ended', 'cleared']);

  expect(await switchScreenshotSource('window:9:0')).toEqual({
    ok: false,
    sourceId: null,
    reason: 'Error: source-missing: selected capture source is unavailable: window:9:0',
  });
});

test('a lecture played inside Orbelo never gives way to the full screen', async () => {
  await start('s5', { appAudio: true });
  send.mockClear();
  await onCaptureSourceLost('s5', 'Slides');
  expect(send).not.toHaveBeenCalled();
  expect(prompts()).toEqual(['the capture source ended']);
});

test('thinning out keeps the first of what is alike or too close, and every picture in the trash', async () => {
  const [one, two] = [await picture('1'), await picture('2')];
  const files = { '000000': one, '000001': one, '000002': two, '000003': one };
  await start('s4', { quality: 'raw' });
  for (const [name, jpeg] of Object.entries(files)) await onCaptureFrame('s4', Number(name), jpeg);
  const dedup = { phashMaxDistance: 2, ssimMin: 0.97 };
  expect(await reduceScreenshots('s4', { dedup })).toMatchObject({
    before: 4,
    kept: 3,
    dropped: 1,
  });
  await onCaptureFrame('s4', 1, one);
  expect(await reduceScreenshots('s4', { minIntervalSec: 3 })).toMatchObject({ kept: 2 });
  const trash = await readdir(`${screenshotsDir('s4')}/.trash`);
  expect(trash.sort()).toEqual(['000001-1.jpg', '000001.jpg', '000002.jpg']);
});
