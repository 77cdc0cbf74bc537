import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startApp } from '../test/app';
import { writeLecture } from '../test/lecture';
import { makeProfile, sessionId, writeMeeting } from '../test/profile';
import type { BenchRow } from './row';

// The graph of a course with 1,000 nodes, while it is pushed about with the mouse.

const SESSIONS = 50;
/** A third of them are shared, which leaves 1,008 nodes. */
const TOPICS = 23;

/** Collects the time of each frame until it is told to stop. */
const COLLECT = `(() => {
  const frames = [];
  let last = performance.now();
  let isOn = true;
  const next = (now) => {
    frames.push(now - last);
    last = now;
    if (isOn) requestAnimationFrame(next);
  };
  requestAnimationFrame(next);
  globalThis.stopCollecting = () => ((isOn = false), frames.slice(1));
})()`;

export default async function (): Promise<BenchRow[]> {
  const userData = await makeProfile({
    titles: Array.from({ length: SESSIONS }, (_, index) => `Lecture ${index}`),
    settings: { productMode: 'study' },
  });
  for (let number = 0; number < SESSIONS; number++) {
    await writeMeeting(userData, {}, number);
    const topics = Array.from({ length: TOPICS }, (_, index) => ({
      // Every third one comes up again in the next lecture.
      fields: {
        name: `Topic ${index % 3 ? `${number}-${index}` : `${(number + 1) >> 1}/${index}`}`,
      },
    }));
    await writeLecture(userData, { topics }, { number });
  }
  const sessionIds = Array.from({ length: SESSIONS }, (_, number) => sessionId(number));
  const course = { id: 'f0', name: 'Course', kind: 'manual', space: 'study', parentId: null };
  await writeFile(
    join(userData, 'folders.json'),
    JSON.stringify({ schemaVersion: 3, folders: [{ ...course, sessionIds }] }),
  );
  const app = await startApp({ userData });
  try {
    const page = app.window;
    await page.getByRole('button', { name: /^Course/ }).click();
    await page.getByRole('tab', { name: 'Graph' }).click();
    const canvas = page.locator('canvas').first();
    await canvas.waitFor();
    // Until every node has its place.
    await page.waitForTimeout(6000);
    const { x, y, width, height } = (await canvas.boundingBox())!;
    const drag = async () => {
      await page.mouse.move(x + 5, y + 5);
      await page.mouse.down();
      await page.evaluate(COLLECT);
      for (let step = 0; step < 120; step++) {
        await page.mouse.move(x + 5 + ((step * 7) % 200), y + 5 + ((step * 5) % 150));
      }
      const frames = (await page.evaluate('stopCollecting()')) as number[];
      await page.mouse.up();
      return frames;
    };
    const whole = await drag();
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.wheel(0, -600);
    await page.waitForTimeout(500);
    return [row('all of it in view', whole), row('near enough to read the labels', await drag())];
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true });
  }
}

function row(name: string, frames: number[]): BenchRow {
  const sorted = frames.toSorted((a, b) => a - b);
  const perSecond = (1000 * frames.length) / frames.reduce((sum, ms) => sum + ms, 0);
  return {
    name: `1,000 nodes pushed about, ${name}`,
    value: `${perSecond.toFixed(0)} frames/s`,
    note: `95 of 100 within ${sorted[Math.floor(frames.length * 0.95)]?.toFixed(0)} ms (limit: 30 frames/s)`,
  };
}
