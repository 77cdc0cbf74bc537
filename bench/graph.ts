import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startApp } from '../test/app';
import { writeLecture } from '../test/lecture';
import { makeProfile, sessionFolder, sessionId } from '../test/profile';
import type { BenchRow } from './row';

// The graph of a folder with 1,000 nodes, while it is pushed about with the mouse.

const SESSIONS = 300;
/** The graph takes no more of one type. */
const TOPICS = 300;
/** Each is named in two sessions, or the graph would leave them out. */
const PEOPLE = 400;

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
    titles: Array.from({ length: SESSIONS }, (_, index) => `Meeting ${index}`),
  });
  const namedIn = (person: number) => [person % SESSIONS, (person * 7 + 1) % SESSIONS];
  for (let number = 0; number < SESSIONS; number++) {
    const topics = [number, (number * 11 + 3) % TOPICS].map((topic) => ({
      fields: { name: `Topic ${topic}` },
    }));
    await writeLecture(userData, { topics }, { number, space: 'business' });
    const people = Array.from({ length: PEOPLE }, (_, person) => person);
    const items = people
      .filter((person) => namedIn(person).includes(number))
      .map((person) => ({
        ...{ id: `m${person}`, kind: 'person', name: `Person ${person}` },
        ...{ sources: [], reviewed: false },
      }));
    await writeFile(
      join(sessionFolder(userData, number), 'mentions.json'),
      JSON.stringify({ schemaVersion: 1, sessionId: sessionId(number), items }),
    );
  }
  const sessionIds = Array.from({ length: SESSIONS }, (_, number) => sessionId(number));
  const folder = { id: 'f0', name: 'Coast', kind: 'manual', space: 'business', parentId: null };
  await writeFile(
    join(userData, 'folders.json'),
    JSON.stringify({ schemaVersion: 3, folders: [{ ...folder, sessionIds }] }),
  );
  const app = await startApp({ userData });
  try {
    const page = app.window;
    await page.getByRole('button', { name: /^Coast/ }).click();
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
