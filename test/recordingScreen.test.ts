import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { type Browser, chromium, type Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../platform/chromium/browser';
import type { invoke } from '../renderer/data/bridge';
import { VideoManifest } from '../shared/sessionFiles';
import { type RunningApp, startApp } from './app';
import { LOUDNESS_RATE, loudness, matchOf } from './loudness';
import { openRecording, type WithRecording } from './recordingPage';
import { say, speechSamples, writeSpeech } from './standIn/speech';
import { hasVirtualDisplay, startVirtualDisplay, type VirtualDisplay } from './virtualDisplay';

declare const orbelo: { invoke: typeof invoke };

const run = promisify(execFile);

const WORDS = [
  ...say('an owl sat up in the old oak tree', 0.2),
  ...say('the more it saw the less it spoke', 5.1),
  ...say('why are we not like that wise bird', 10.3),
  ...say('now it looks at a clock all day', 15.6),
];
const LENGTH_SEC = 30;

let folder: string;
let display: VirtualDisplay;
let browser: Browser;
let app: RunningApp;

beforeAll(async () => {
  if (!hasVirtualDisplay) return;
  folder = await mkdtemp(join(tmpdir(), 'orbelo-screen-'));
  const microphone = join(folder, 'microphone.wav');
  await writeSpeech(microphone, WORDS, LENGTH_SEC);
  display = await startVirtualDisplay({ width: 1280, height: 720 });
  app = await startApp({
    userData: join(folder, 'data'),
    env: { ORBELO_HEADLESS: '', DISPLAY: display.name },
    browserArgs: [
      '--use-fake-device-for-media-stream=fps=30',
      `--use-file-for-fake-audio-capture=${microphone}%noloop`,
    ],
  });
  browser = await chromium.launch({
    executablePath: findBrowser(),
    headless: false,
    env: { ...process.env, DISPLAY: display.name } as Record<string, string>,
    args: ['--no-sandbox', '--window-position=0,0', '--window-size=640,480'],
  });
});

afterAll(async () => {
  await app?.stop();
  await browser?.close();
  await display?.stop();
  if (folder) await rm(folder, { recursive: true, force: true, maxRetries: 10 });
});

test.skipIf(!hasVirtualDisplay)(
  'sound, pictures and video of a window agree, also after a pause and when it closes',
  async () => {
    const { window } = app;
    const clock = await openWindow(CLOCK);
    // Lies over the clock, which is recorded all the same, and alone.
    await openWindow('<title>Other</title><body style="background:red">');
    await openRecording(window);

    const id = await window.evaluate(async () => {
      const { recording } = globalThis as unknown as WithRecording;
      const { sources } = await orbelo.invoke('recording:listSources', {});
      return (await recording.start({
        title: 'Clock',
        withScreenshots: true,
        withVideo: true,
        captureQuality: 'raw',
        screenshotSourceId: sources.find(({ name }) => name.startsWith('Clock'))!.id,
      }))!.id;
    });
    await recorded(window, 3.5);
    await window.evaluate(async () => {
      const page = globalThis as unknown as WithRecording;
      await page.recording.pause();
      await new Promise((resolve) => setTimeout(resolve, 10_000));
      await page.recording.resume();
    });
    await recorded(window, 7.5);
    await clock.close();
    await window.waitForFunction(() => {
      const { sourcePrompt } = (globalThis as unknown as WithRecording).notices;
      return sourcePrompt?.reason?.endsWith('closed — capturing full screen instead');
    });
    const closedBySec = await recorded(window, 0);
    await recorded(window, closedBySec + 2);
    await window.evaluate(() => (globalThis as unknown as WithRecording).recording.stop());

    const session = join(app.userData, 'sessions', id);
    const screenshots = (await readdir(join(session, 'screenshots'))).sort();
    const { segments } = VideoManifest.parse(
      JSON.parse(await readFile(join(session, 'video', 'manifest.json'), 'utf8')),
    );
    expect(segments).toHaveLength(3);
    for (const { file, durationSec } of segments) {
      const path = join(session, 'video', file);
      const entries = ['-count_frames', '-show_entries', 'format=duration', '-of', 'csv=p=0'];
      const { stdout, stderr } = await run('ffprobe', ['-v', 'warning', ...entries, path]);
      expect(stderr).toBe('');
      expect(Number(stdout)).toBeCloseTo(durationSec!, 1);
    }

    const runs = await Promise.all(
      segments
        .slice(0, 2)
        .map(({ file, startSec }) => framesIn(join(session, 'video', file), startSec)),
    );
    const frames = runs.flat();
    const lateSec: number[] = [];
    for (const name of screenshots) {
      const sec = Number.parseInt(name, 10);
      const picture = await readFile(join(session, 'screenshots', name));
      if (sec > closedBySec) {
        const { width, height } = await sharp(picture).metadata();
        expect([width, height]).toEqual([1280, 720]);
      }
      // The picture of the second in which the recording was paused is taken after the pause.
      if (sec < 1 || sec > 7 || sec === Math.floor(segments[1]!.startSec)) continue;
      const pixels = await sharp(picture).greyscale().resize(SIZE).raw().toBuffer();
      const clock = readClock(pixels);
      // On a busy computer the video misses some frames, maybe just this one.
      const apart = (frame: Frame) => Math.abs(frame.clock - clock);
      const near = frames.reduce((best, frame) => (apart(frame) < apart(best) ? frame : best));
      lateSec.push(near.sec - near.clock + clock - sec);
    }
    expect(Math.max(...lateSec.map(Math.abs))).toBeLessThan(0.5);
    // How far the clock is ahead of recorded time, by frames that came without much delay.
    const [ahead, aheadAfter] = runs.map((run) =>
      quantile(
        0.9,
        run.map(({ sec, clock }) => clock - sec),
      ),
    );
    const clockJump = aheadAfter! - ahead!;
    expect(clockJump).toBeGreaterThan(9.9);

    const mic = join(session, 'mic');
    const chunks = await Promise.all(
      (await readdir(mic)).sort().map((name) => readFile(join(mic, name))),
    );
    const heard = loudness(Buffer.concat(chunks.map((chunk) => chunk.subarray(44))));
    const said = loudness(speechSamples(WORDS, LENGTH_SEC));
    const before = matchOf(heard.slice(0, 3 * LOUDNESS_RATE), said).at;
    const after = matchOf(heard.slice(5 * LOUDNESS_RATE, 9 * LOUDNESS_RATE), said).at;
    const soundJump = (after - before) / LOUDNESS_RATE - 5;
    expect(Math.abs(soundJump - clockJump)).toBeLessThan(0.3);
  },
);

test.skipIf(!hasVirtualDisplay)(
  'a camera takes the place of the screen, also after the window was loaded again',
  async () => {
    const { window } = app;
    await openRecording(window);
    const id = await window.evaluate(async () => {
      const { recording } = globalThis as unknown as WithRecording;
      const devices = await navigator.mediaDevices.enumerateDevices();
      return (await recording.start({
        title: 'Camera',
        withMic: false,
        withCamera: true,
        withVideo: true,
        cameraDeviceId: devices.find(({ kind }) => kind === 'videoinput')!.deviceId,
      }))!.id;
    });
    await recorded(window, 2);
    await window.reload();
    await openRecording(window);
    const loadedSec = await recorded(window, 3);
    // An overloaded encoder may be seconds behind.
    await recorded(window, loadedSec + 6);
    await window.evaluate(() => (globalThis as unknown as WithRecording).recording.stop());

    const session = join(app.userData, 'sessions', id);
    const { segments } = VideoManifest.parse(
      JSON.parse(await readFile(join(session, 'video', 'manifest.json'), 'utf8')),
    );
    expect(segments).toHaveLength(1);
    const { file, startSec, durationSec } = segments[0]!;
    const { startedAt, endedAt } = JSON.parse(
      await readFile(join(session, 'session.json'), 'utf8'),
    );
    const recordedSec = (Date.parse(endedAt) - Date.parse(startedAt)) / 1000;
    expect(Math.abs(startSec + durationSec! - recordedSec)).toBeLessThan(0.5);
    const shownSec = await frameTimes(join(session, 'video', file));
    expect(startSec + shownSec.at(-1)!).toBeGreaterThan(loadedSec + 2);
    // The browser's pretended camera shows a green wheel that turns, and the whole of it is there.
    const names = (await readdir(join(session, 'screenshots'))).sort();
    const last = sharp(await readFile(join(session, 'screenshots', names.at(-1)!)));
    const { width, height } = await last.metadata();
    expect(width / height).toBeCloseTo(16 / 9, 2);
    const [red, green, blue] = (await last.stats()).channels.map(({ mean }) => mean);
    expect(green).toBeGreaterThan(2 * Math.max(red!, blue!));
    expect(Number.parseInt(names.at(-1)!, 10)).toBeGreaterThan(loadedSec);
  },
);

test.skipIf(!hasVirtualDisplay)(
  'who closes the window in the middle of a recording keeps all of its video',
  async () => {
    const { window, main } = app;
    await openRecording(window);
    const id = await window.evaluate(async () => {
      const { recording } = globalThis as unknown as WithRecording;
      return (await recording.start({ title: 'Closed', withVideo: true }))!.id;
    });
    await recorded(window, 2);
    const ended = once(main, 'exit');
    await window.close({ runBeforeUnload: true });
    await ended;

    const session = join(app.userData, 'sessions', id);
    const read = async (file: string) => JSON.parse(await readFile(join(session, file), 'utf8'));
    expect((await read('session.json')).status).toBe('ready');
    const { segments } = VideoManifest.parse(await read('video/manifest.json'));
    expect(segments).toEqual([expect.objectContaining({ durationSec: expect.any(Number) })]);
  },
);

async function openWindow(html: string): Promise<Page> {
  const page = await browser.newPage({ viewport: null });
  await page.setContent(html);
  return page;
}

/** Settles with the recorded seconds, once they are at least these. */
async function recorded(page: Page, seconds: number): Promise<number> {
  const reached = await page.waitForFunction((seconds) => {
    const { elapsedSec } = (globalThis as unknown as WithRecording).recording;
    return elapsedSec >= seconds ? elapsedSec : undefined;
  }, seconds);
  return reached.jsonValue() as Promise<number>;
}

const BITS = 12;
/** A clock that a program can read: the tenths of a second in black and white stripes. */
const CLOCK = `<title>Clock</title><body style="margin:0"><script>
  const stripes = Array.from({ length: ${BITS} }, (_, i) => {
    const stripe = document.createElement('div');
    stripe.style.cssText = 'position:fixed;height:100vh;width:9vw;left:' + (i * 100) / ${BITS} + 'vw';
    document.body.append(stripe);
    return stripe;
  });
  const show = () => {
    const tenths = Math.floor(performance.now() / 100);
    stripes.forEach((stripe, i) => (stripe.style.background = (tenths >> i) & 1 ? '#fff' : '#000'));
    requestAnimationFrame(show);
  };
  show();
</script>`;

const SIZE = { width: 240, height: 180, fit: 'fill' } as const;

function readClock(pixels: Buffer): number {
  const row = Math.floor(SIZE.height * 0.8) * SIZE.width;
  let tenths = 0;
  for (let i = 0; i < BITS; i++) {
    if (pixels[row + Math.floor(((i + 0.5) * SIZE.width) / BITS)]! > 127) tenths |= 1 << i;
  }
  return tenths / 10;
}

interface Frame {
  /** In recorded time. */
  sec: number;
  /** What the clock shows. */
  clock: number;
}

async function framesIn(path: string, startSec: number): Promise<Frame[]> {
  const scale = ['-vf', `scale=${SIZE.width}:${SIZE.height}`, '-pix_fmt', 'gray'];
  const { stdout } = await run(
    'ffmpeg',
    ['-v', 'error', '-i', path, '-fps_mode', 'passthrough', ...scale, '-f', 'rawvideo', '-'],
    { encoding: 'buffer', maxBuffer: 2 ** 30 },
  );
  const bytes = SIZE.width * SIZE.height;
  const times = await frameTimes(path);
  expect(stdout.length).toBe(times.length * bytes);
  return times.map((sec, i) => ({
    sec: startSec + sec,
    clock: readClock(stdout.subarray(i * bytes)),
  }));
}

async function frameTimes(path: string): Promise<number[]> {
  const entries = ['-show_entries', 'packet=pts_time', '-of', 'csv=p=0'];
  const { stdout } = await run('ffprobe', ['-v', 'error', ...entries, path]);
  return stdout.trim().split('\n').map(Number);
}

function quantile(at: number, values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length * at)]!;
}
