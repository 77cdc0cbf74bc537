import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { WebSocket } from 'undici';
import type { invoke } from '../renderer/data/bridge';
import { type RunningApp, startApp } from '../test/app';
import { openRecording, type WithRecording } from '../test/recordingPage';
import { say, writeSpeech } from '../test/standIn/speech';
import { hasVirtualDisplay, startVirtualDisplay } from '../test/virtualDisplay';
import type { BenchRow } from './row';

declare const orbelo: { invoke: typeof invoke };

const MEASURED_SEC = 20;
const SETTLED_SEC = 4;

/** What a recording costs on a screen on which something moves all the time. */
export default async function (): Promise<BenchRow[]> {
  if (!hasVirtualDisplay) return [{ name: 'recording', value: 'not measured', note: 'needs Xvfb' }];
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-bench-'));
  const microphone = join(folder, 'microphone.wav');
  await writeSpeech(microphone, say('point one is done and so is point two', 0.5), 6);
  const display = await startVirtualDisplay({ width: 1920, height: 1080 });
  const app = await startApp({
    userData: join(folder, 'data'),
    env: {
      ORBELO_HEADLESS: '',
      DISPLAY: display.name,
      NODE_OPTIONS: '--inspect=127.0.0.1:0', // to take the rubbish out
      // Else the system's allocator keeps a reserve for each thread, which takes hours to fill.
      MALLOC_ARENA_MAX: '1',
    },
    browserArgs: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${microphone}`,
    ],
  });
  try {
    await openRecording(app.window);
    await showMovement(app.window);
    const idle = await cost(app);
    await start(app.window, {});
    const sound = await cost(app);
    await stop(app.window);
    await start(app.window, { withScreenshots: true, withVideo: true });
    const all = await cost(app);
    await stop(app.window);
    return [
      row('nothing recorded', idle),
      row('sound', sound),
      row('sound, a picture a second and video, 1920 × 1080', all),
      ...(await anHour(app)),
    ];
  } finally {
    await app.stop();
    await display.stop();
    await rm(folder, { recursive: true, force: true, maxRetries: 10 });
  }
}

function row(name: string, { main, windows }: Awaited<ReturnType<typeof cost>>): BenchRow {
  const percent = (usage: Usage) => `${usage.percent.toFixed(1)} %`;
  return {
    name,
    value: `${percent(main)} + ${percent(windows)}`,
    note: `of a core, main process + browser; ${main.megabytes} + ${windows.megabytes} MB`,
  };
}

/** A small clock, as in a meeting where somebody speaks. */
async function showMovement(page: Page): Promise<void> {
  await page.evaluate(() => {
    const clock = document.createElement('div');
    clock.style.cssText = 'position:fixed;z-index:9999;left:40%;top:40%;font-size:80px';
    document.body.append(clock);
    setInterval(() => {
      clock.textContent = (performance.now() / 1000).toFixed(1);
    }, 100);
  });
}

function start(page: Page, options: { withScreenshots?: boolean; withVideo?: boolean }) {
  return page.evaluate(async (options) => {
    const { recording } = globalThis as unknown as WithRecording;
    const started = await recording.start({ title: 'Benchmark', ...options });
    if (!started) throw new Error(recording.startError ?? recording.micError ?? 'not started');
    return started.id;
  }, options);
}

function stop(page: Page): Promise<void> {
  return page.evaluate(() => (globalThis as unknown as WithRecording).recording.stop());
}

const HOUR_SEC = 3600;
const SPEED = 60;

/**
 * An hour's sound, pictures and video in a minute: a microphone that speaks 60 times as fast, and what
 * the capture window would send meanwhile. Memory is compared from the tenth minute on.
 */
async function anHour(app: RunningApp): Promise<BenchRow[]> {
  const { window } = app;
  await window.evaluate(
    ({ SPEED }) => {
      const startMs = performance.now();
      let sentMs = 0;
      const block = {
        sampleRate: 48_000,
        numberOfFrames: 480,
        copyTo: (samples: Float32Array) => samples.fill(0.1),
        close() {},
      };
      Object.assign(globalThis, {
        MediaStreamTrackProcessor: class {
          readable = new ReadableStream({
            async pull(controller) {
              const aheadMs = sentMs / SPEED - (performance.now() - startMs);
              if (aheadMs > 20) await new Promise((resolve) => setTimeout(resolve, aheadMs));
              controller.enqueue(block);
              sentMs += 10;
            },
          });
        },
      });
    },
    { SPEED },
  );
  const sessionId = await start(window, { withScreenshots: true, withVideo: true });
  const pictures = window.evaluate(
    async ({ sessionId, HOUR_SEC, SPEED }) => {
      const pictures = await Promise.all(['1', '2'].map(draw));
      const startMs = performance.now();
      for (let sec = 0; sec < HOUR_SEC; sec++) {
        const aheadMs = (sec * 1000) / SPEED - (performance.now() - startMs);
        if (aheadMs > 0) await new Promise((resolve) => setTimeout(resolve, aheadMs));
        const jpeg = pictures[sec % 2]!;
        await orbelo.invoke('capture:frame', { sessionId, index: 100_000 + sec, jpeg });
        if (sec % 3 > 0) continue;
        const bytes = new ArrayBuffer(100_000);
        await orbelo.invoke('capture:videoChunk', { sessionId, seg: 900, seq: sec, bytes });
      }

      async function draw(text: string): Promise<ArrayBuffer> {
        const canvas = new OffscreenCanvas(1920, 1080);
        const context = canvas.getContext('2d')!;
        context.fillStyle = '#fff';
        context.fillRect(0, 0, 1920, 1080);
        context.fillStyle = '#000';
        for (let line = 0; line < 30; line++) {
          context.fillText(`${text} is what stands in line ${line}`, 20, 30 * line);
        }
        context.font = '800px sans-serif';
        context.fillText(text, 700, 800);
        const picture = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.88 });
        return picture.arrayBuffer();
      }
    },
    { sessionId, HOUR_SEC, SPEED },
  );
  await delay((600 * 1000) / SPEED);
  const early = await memoryInUse(app);
  const startMs = performance.now();
  await pictures;
  const late = await memoryInUse(app);
  const tookSec = Math.round((performance.now() - startMs) / 1000 + 600 / SPEED);
  await stop(window);
  const grown = (key: 'main' | 'window') => {
    const megabytes = late[key] - early[key];
    return `${megabytes < 0 ? '' : '+'}${megabytes.toFixed(0)}`;
  };
  return [
    {
      name: 'memory from the 10th to the 60th minute',
      value: `${grown('main')} / ${grown('window')} MB`,
      note: `main process / main window; the hour took ${tookSec} s`,
    },
  ];
}

/** What stays when the rubbish has been taken out. */
async function memoryInUse({ window, main, log }: RunningApp) {
  const address = /^Debugger listening on (ws:\S+)/m.exec(log())![1]!;
  const inspector = new WebSocket(address);
  await once(inspector, 'open');
  inspector.send(JSON.stringify({ id: 1, method: 'HeapProfiler.collectGarbage' }));
  await once(inspector, 'message');
  inspector.close();
  const { megabytes } = (await processTree(main.pid!)).main;

  const protocol = await window.context().newCDPSession(window);
  await protocol.send('HeapProfiler.collectGarbage');
  const { usedSize } = await protocol.send('Runtime.getHeapUsage');
  await protocol.detach();
  return { main: megabytes, window: usedSize / 2 ** 20 };
}

interface Usage {
  percent: number;
  megabytes: number;
}

async function cost({ main }: RunningApp): Promise<{ main: Usage; windows: Usage }> {
  await delay(SETTLED_SEC * 1000);
  const before = await processTree(main.pid!);
  await delay(MEASURED_SEC * 1000);
  const after = await processTree(main.pid!);
  const usage = (part: 'main' | 'windows'): Usage => ({
    percent: (after[part].cpuSec - before[part].cpuSec) * (100 / MEASURED_SEC),
    megabytes: after[part].megabytes,
  });
  return { main: usage('main'), windows: usage('windows') };
}

interface Process {
  pid: number;
  parent: number;
  cpuSec: number;
  megabytes: number;
}

/** The main process, and everything that the browser under it runs. */
async function processTree(pid: number) {
  const all = await processes();
  const family = new Set([pid]);
  let known = 0;
  while (known < family.size) {
    known = family.size;
    for (const { pid, parent } of all) if (family.has(parent)) family.add(pid);
  }
  const sum = (some: Process[]) => ({
    cpuSec: some.reduce((sum, { cpuSec }) => sum + cpuSec, 0),
    megabytes: Math.round(some.reduce((sum, { megabytes }) => sum + megabytes, 0)),
  });
  const own = all.filter((process) => family.has(process.pid));
  return {
    main: sum(own.filter((process) => process.pid === pid)),
    windows: sum(own.filter((process) => process.pid !== pid)),
  };
}

async function processes(): Promise<Process[]> {
  const pids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name)).map(Number);
  const found = await Promise.all(pids.map(readProcess));
  return found.filter((process) => process !== null);
}

/** Memory is the share that is the process's own: shared pages would count once for each. */
async function readProcess(pid: number): Promise<Process | null> {
  try {
    const stat = await readFile(`/proc/${pid}/stat`, 'utf8');
    // After the program's name in brackets, which may hold blanks.
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
    const rollup = await readFile(`/proc/${pid}/smaps_rollup`, 'utf8').catch(() => '');
    return {
      pid,
      parent: Number(fields[1]),
      cpuSec: (Number(fields[11]) + Number(fields[12])) / 100,
      megabytes: Number(/^Pss:\s+(\d+)/m.exec(rollup)?.[1] ?? 0) / 1024,
    };
  } catch {
    return null; // ended meanwhile
  }
}
