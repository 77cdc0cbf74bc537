import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { startBrowser } from '../platform/chromium/browser';
import type { BenchRow } from './row';

const RUNS = 5;
const MAIN = fileURLToPath(new URL('../dist/main/index.js', import.meta.url));

/** How long the user waits for the first picture, beside what the browser alone takes for an empty page. */
export default async function (): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-bench-'));
  const bare: number[] = [];
  const orbelo: number[] = [];
  // In turn, so that whatever else the machine does slows both. The first run only fills the profiles.
  for (let run = 0; run <= RUNS; run++) {
    bare.push(await startBareWindow(join(folder, 'bare')));
    orbelo.push(await startOrbelo(join(folder, 'orbelo')));
  }
  await rm(folder, { recursive: true, force: true, maxRetries: 10 });
  const [bareMs, orbeloMs] = [median(bare.slice(1)), median(orbelo.slice(1))];
  return [
    { name: 'a bare browser window', value: `${bareMs} ms`, note: `median of ${RUNS}` },
    {
      name: 'Orbelo, first painted page',
      value: `${orbeloMs} ms`,
      note: `${(orbeloMs / bareMs).toFixed(2)} times the bare window (limit 1.5)`,
    },
  ];
}

async function startOrbelo(userData: string): Promise<number> {
  const startedAt = Date.now();
  const main = spawn(process.execPath, [MAIN], {
    stdio: ['ignore', 'ignore', 'pipe'],
    env: {
      ...process.env,
      ORBELO_USER_DATA: userData,
      ORBELO_HEADLESS: '1',
      ORBELO_DEBUG_PORT: '0',
    },
  });
  const address = await new Promise<string>((resolve) => {
    main.stderr.on('data', (text) => {
      const found = /^\[debug\] (ws:\S+)/m.exec(String(text))?.[1];
      if (found) resolve(found);
    });
  });
  const paintedAt = await firstPaint(address);
  main.kill();
  await once(main, 'exit');
  return paintedAt - startedAt;
}

async function startBareWindow(profile: string): Promise<number> {
  const startedAt = Date.now();
  let foundAddress: (address: string) => void;
  const address = new Promise<string>((resolve) => {
    foundAddress = resolve;
  });
  const browser = startBrowser({
    profile,
    headless: true,
    debugPort: 0,
    onDebugAddress: (text) => foundAddress(text),
    startPage: 'data:text/html,.',
    extraArgs: [],
  });
  const paintedAt = await firstPaint(await address);
  await browser.close();
  return paintedAt - startedAt;
}

/** The time of day at which something first stood on the page. It is asked late, since asking slows the start. */
async function firstPaint(address: string): Promise<number> {
  await delay(3000);
  const browser = await chromium.connectOverCDP(address);
  const paintedAt = await browser
    .contexts()[0]!
    .pages()[0]!
    .evaluate<number>(
      `new Promise((resolve) => {
        new PerformanceObserver((list) => {
          const entry = list.getEntriesByName('first-contentful-paint')[0];
          if (entry) resolve(Math.round(performance.timeOrigin + entry.startTime));
        }).observe({ type: 'paint', buffered: true });
      })`,
    );
  await browser.close();
  return paintedAt;
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}
