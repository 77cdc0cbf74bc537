import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { startBrowser } from '../platform/chromium/browser';
import { startApp } from '../test/app';
import type { BenchRow } from './row';

const RUNS = 7;

/** How long the user waits for the window, beside what the browser alone takes for an empty page. */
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
      note: `${(orbeloMs / bareMs).toFixed(2)} times the bare window`,
    },
  ];
}

async function startOrbelo(userData: string): Promise<number> {
  const startedAt = Date.now();
  const app = await startApp({ userData });
  const paintedAt = await firstPaint(app.window);
  await app.stop();
  return paintedAt - startedAt;
}

async function startBareWindow(profile: string): Promise<number> {
  const startedAt = Date.now();
  const address = await new Promise<string>((resolve) => {
    startBrowser({
      profile,
      headless: true,
      debugPort: 0,
      onDebugAddress: resolve,
      startPage: 'data:text/html,.',
      extraArgs: [],
    });
  });
  const browser = await chromium.connectOverCDP(address);
  const paintedAt = await firstPaint(browser.contexts()[0]!.pages()[0]!);
  const session = await browser.newBrowserCDPSession();
  await session.send('Browser.close').catch(() => {});
  return paintedAt - startedAt;
}

/** The time of day at which something first stood on the page. */
function firstPaint(page: Page): Promise<number> {
  return page.evaluate<number>(
    `new Promise((resolve) => {
      new PerformanceObserver((list) => {
        const entry = list.getEntriesByName('first-contentful-paint')[0];
        if (entry) resolve(Math.round(performance.timeOrigin + entry.startTime));
      }).observe({ type: 'paint', buffered: true });
    })`,
  );
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}
