import { readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import type { Session } from '../../shared/session';
import { parseSessionFile } from '../../shared/sessionFiles';
import * as ipc from '../core/ipc';
import { sessionDir, sessionsRoot } from '../store/foundations';
import { writeSession } from '../store/testSessions';
import { getActiveRecording } from './activeRecording';
import { onCaptureSourceLost } from './capture/captureRun';
import { ensureCaptureWindow, sendCaptureCommand } from './capture/captureWindow';
import { continueSession } from './continueSession';
import { endSession, pauseSession, resumeSession, startSession } from './lifecycle';
import { recordedSec } from './recordingClock';
import { reconcileStaleSessions } from './recover';
import { listChunks } from './sound/chunks';
import { wavHeader } from './sound/wav';

vi.mock('./capture/captureWindow', () => ({
  ensureCaptureWindow: vi.fn(async () => {}),
  sendCaptureCommand: vi.fn(async () => {}),
}));
vi.mock('./transcription/liveTranscription', () => ({
  startLive: async () => {},
  drainLive: async () => {},
}));
const emit = vi.spyOn(ipc, 'emitEvent');

beforeEach(() => {
  vi.spyOn(platform.screens, 'sources').mockResolvedValue([
    { id: 'screen:1:0', name: 'Entire screen', thumbnail: '' },
  ]);
  vi.useFakeTimers({
    toFake: ['Date', 'performance', 'setInterval', 'clearInterval', 'setTimeout'],
  });
});
afterEach(async () => {
  const active = getActiveRecording();
  if (active) await endSession(active.sessionId);
  vi.useRealTimers();
  vi.clearAllMocks();
});

async function record(sessionId: string): Promise<Session> {
  const text = await readFile(join(sessionDir(sessionId), 'session.json'), 'utf8');
  return parseSessionFile('session.json', text);
}

/** Lets time pass a second at a time, as the computer would. */
async function pass(seconds: number): Promise<void> {
  for (let i = 0; i < seconds; i++) await vi.advanceTimersByTimeAsync(1000);
}

async function writeSound(sessionId: string, index: number, seconds: number): Promise<void> {
  const name = `${String(index).padStart(6, '0')}.wav`;
  const sound = Buffer.alloc(seconds * 32000);
  await writeFile(
    join(sessionDir(sessionId), 'mic', name),
    Buffer.concat([wavHeader(sound.length), sound]),
  );
}

test('a recording counts its time without the pauses, and a second stop changes nothing', async () => {
  const { id } = await startSession('Weekly sync', { withScreenshots: true });
  expect(await record(id)).toMatchObject({ status: 'recording', sources: ['mic', 'screenshots'] });
  await pass(4);
  await pauseSession(id);
  await pass(10);
  expect((await record(id)).status).toBe('paused');
  await resumeSession(id);
  await pass(3);
  expect(recordedSec(getActiveRecording()!.clock)).toBe(7);
  expect(vi.mocked(sendCaptureCommand).mock.lastCall?.[0]).toMatchObject({
    startIndex: 4,
    sessionStartMs: Date.now() - 7000,
  });
  await endSession(id);

  const ended = await record(id);
  expect(ended).toMatchObject({
    status: 'ready',
    pauses: [{ pausedAtSec: 4, resumedAtSec: 14 }],
  });
  expect(Date.parse(ended.endedAt!) - Date.parse(ended.startedAt)).toBe(17_000);
  await pass(5);
  await endSession(id);
  expect(await record(id)).toEqual(ended);
  await expect(pauseSession(id)).rejects.toThrow('no active recording for this session');
  await expect(pauseSession('../x')).rejects.toThrow('invalid sessionId');
});

test('a window that was closed during a pause gives way to the full screen', async () => {
  const [screen] = await platform.screens.sources(['screen']);
  vi.mocked(platform.screens.sources).mockResolvedValue([
    screen!,
    { id: 'window:7:0', name: 'Slides', thumbnail: '' },
  ]);
  const { id } = await startSession('x', {
    withScreenshots: true,
    screenshotSourceId: 'window:7:0',
  });
  await pauseSession(id);
  vi.mocked(platform.screens.sources).mockResolvedValue([screen!]);
  await resumeSession(id);
  const started = vi.mocked(sendCaptureCommand).mock.lastCall![0];
  expect(started).toMatchObject({ kind: 'start', sourceName: 'Slides' });
  // As the capture window reports when it can't open the source.
  await onCaptureSourceLost(id, 'Slides');
  expect(vi.mocked(sendCaptureCommand).mock.lastCall![0]).toMatchObject({
    kind: 'setSource',
    sourceId: 'screen:1:0',
  });
  expect(emit).toHaveBeenLastCalledWith(
    'recording:captureFallbackPending',
    expect.objectContaining({ reason: 'Slides closed — capturing full screen instead' }),
  );
});

test('a recording pauses and goes on even when that cannot be written down', async () => {
  const { id } = await startSession('x', {});
  await rm(join(sessionDir(id), 'session.json'));
  await pauseSession(id);
  await pass(3);
  await resumeSession(id);
  await pass(2);
  expect(recordedSec(getActiveRecording()!.clock)).toBe(2);
  await expect(endSession(id)).rejects.toThrow();
  expect(getActiveRecording()).toBeNull();
});

test('a start that fails leaves nothing behind', async () => {
  const before = await readdir(sessionsRoot());
  const withGone = { withScreenshots: true, screenshotSourceId: 'window:9:0' };
  await expect(startSession('x', withGone)).rejects.toThrow(
    'selected capture source is unavailable: window:9:0',
  );
  await expect(startSession('x', { withMic: false })).rejects.toThrow('select at least one source');
  expect(await readdir(sessionsRoot())).toEqual(before);
  expect(getActiveRecording()).toBeNull();
});

test('a recording whose window hangs is stopped, and then what follows it is asked for', async () => {
  const afterStop = { transcribe: true, summarize: true, extract: false };
  const { id } = await startSession('x', { autoStopSec: 1, afterStop, language: 'no' });
  await pass(5);
  expect(emit).not.toHaveBeenCalled();
  await pass(4);
  expect(emit.mock.calls).toEqual([['recording:controlRequest', { kind: 'stop' }]]);
  await pass(6);
  await vi.waitFor(() => expect(emit).toHaveBeenCalledTimes(2));
  expect(emit).toHaveBeenLastCalledWith('recording:afterStopPipeline', {
    sessionId: id,
    afterStop,
    language: 'no',
  });
  expect(await record(id)).toMatchObject({ status: 'ready', language: 'no' });
});

test('a start ends a recording that lost its window; the end of another session leaves it alone', async () => {
  const first = await startSession('first', {});
  const second = await startSession('second', {});
  expect((await record(first.id)).status).toBe('ready');
  await writeSession('other', { status: 'recording' });
  await endSession('other');
  expect((await record('other')).status).toBe('ready');
  expect(getActiveRecording()?.sessionId).toBe(second.id);
});

test('the time that the computer slept is not recorded time', async () => {
  await startSession('x', { withScreenshots: true });
  await pass(10);
  vi.setSystemTime(Date.now() + 3_600_000); // the other clock stood still
  await pass(10);
  expect(recordedSec(getActiveRecording()!.clock)).toBe(20);
});

test('a stop that could not be written down counts, and not the one after it', async () => {
  const { id } = await startSession('x', {});
  const path = join(sessionDir(id), 'session.json');
  await pass(4);
  await rename(path, `${path}.away`);
  await expect(endSession(id)).rejects.toThrow();
  await rename(`${path}.away`, path);
  await pass(15);
  await endSession(id);
  const { startedAt, endedAt } = await record(id);
  expect(Date.parse(endedAt!) - Date.parse(startedAt)).toBe(4000);
});

test('an ended session goes on where its media stop, days later', async () => {
  const { id } = await startSession('x', { withScreenshots: true });
  await writeSound(id, 0, 5);
  await writeSound(id, 1, 2);
  await writeFile(join(sessionDir(id), 'screenshots', '000009.jpg'), 'x');
  await pass(9);
  await endSession(id);
  const ended = await record(id);
  vi.setSystemTime(Date.now() + 86_400_000);

  const continued = await continueSession(id, {});
  // The sound was 2 s short of the pictures.
  expect(continued).toMatchObject({ id, withMic: true, micNextIndex: 3, screenshots: true });
  expect((await listChunks(id, 'mic')).map(({ bytes }) => (bytes - 44) / 32000)).toEqual([5, 2, 2]);
  expect(recordedSec(getActiveRecording()!.clock)).toBe(9);
  expect(vi.mocked(sendCaptureCommand).mock.lastCall?.[0]).toMatchObject({ startIndex: 10 });
  const running = await record(id);
  expect(running).toMatchObject({ status: 'recording' });
  expect(running.endedAt).toBeUndefined();
  expect(running.pauses).toEqual([{ pausedAtSec: 9, resumedAtSec: 86_409 }]);
  await expect(continueSession(id, {})).rejects.toThrow('another recording is already in progress');
  await endSession(id);

  vi.mocked(platform.screens.sources).mockResolvedValue([]);
  const before = await record(id);
  await expect(continueSession(id, {})).rejects.toThrow('no screen sources available');
  expect(await record(id)).toEqual(before);
  expect(ended.status).toBe('ready');
});

test('pictures of something that never changed go on where the recording ended', async () => {
  vi.mocked(ensureCaptureWindow).mockImplementationOnce(() => pass(3)); // opens slowly
  const { id } = await startSession('x', { withMic: false, withScreenshots: true });
  await writeFile(join(sessionDir(id), 'screenshots', '000000.jpg'), 'x');
  await pass(60);
  await endSession(id);
  await pass(100);
  await continueSession(id, {});
  expect(recordedSec(getActiveRecording()!.clock)).toBe(60);
  expect(vi.mocked(sendCaptureCommand).mock.lastCall?.[0]).toMatchObject({ startIndex: 60 });
});

test('what a crash interrupted is repaired once', async () => {
  await writeSession('crashed', { status: 'recording' }, { 'mic/000000.wav': 'x' });
  await writeSession('empty', { status: 'paused' });
  expect(await reconcileStaleSessions()).toEqual({ recovered: 1, markedError: 1 });
  const [crashed, empty] = [await record('crashed'), await record('empty')];
  expect([crashed.status, empty.status]).toEqual(['ready', 'error']);
  expect(await reconcileStaleSessions()).toEqual({ recovered: 0, markedError: 0 });
  expect([await record('crashed'), await record('empty')]).toEqual([crashed, empty]);
});
