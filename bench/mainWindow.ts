import { rm } from 'node:fs/promises';
import { startApp } from '../test/app';
import { makeProfile } from '../test/profile';
import { type BenchRow, percentile } from './row';

const SESSIONS = 2000;

/** Measured in the page, from the click to the frame that shows the result. */
const MEASURE = `(async () => {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const painted = async () => {
    await nextFrame();
    await new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
  };
  const entries = ['Search', 'People', 'Organisations', 'All sessions', 'Settings', 'Favorites'];
  const entry = (name) =>
    [...document.querySelectorAll('nav button')].find((row) => row.textContent === name);

  const switches = [];
  for (let round = 0; round < 5; round++) {
    for (const name of entries) {
      await nextFrame();
      const start = performance.now();
      entry(name).click();
      await painted();
      switches.push(performance.now() - start);
    }
  }

  const scrolled = async (list) => {
    const frames = [];
    let last = await nextFrame();
    for (let step = 0; step < 200; step++) {
      list.scrollTop += 400;
      const now = await nextFrame();
      frames.push(now - last);
      last = now;
    }
    return frames;
  };
  const frames = await scrolled(document.querySelector('[aria-label="sessions"]').parentElement);

  // Every session of the space, whatever its date.
  entry('All sessions').click();
  await painted();
  document.querySelector('main .segmented > :last-child').click();
  const folders = [];
  for (let round = 0; round < 7; round++) {
    entry('Search').click();
    await painted();
    const start = performance.now();
    entry('All sessions').click();
    await painted();
    folders.push(performance.now() - start);
  }
  const folderFrames = await scrolled(document.querySelector('main'));
  return { switches, frames, folders, folderFrames };
})()`;

export default async function (): Promise<BenchRow[]> {
  const titles = Array.from({ length: SESSIONS }, (_, number) => `Meeting ${number}`);
  const userData = await makeProfile({ titles });
  const app = await startApp({ userData });
  try {
    await app.window.getByRole('list', { name: 'sessions' }).getByRole('button').first().waitFor();
    const { switches, frames, folders, folderFrames } = (await app.window.evaluate(
      MEASURE,
    )) as Record<'switches' | 'frames' | 'folders' | 'folderFrames', number[]>;
    return [
      {
        name: `switch views with ${SESSIONS} sessions`,
        value: `${percentile(switches, 0.5)} ms`,
        note: `95 of 100 within ${percentile(switches, 0.95)} ms (limit 50 ms)`,
      },
      {
        name: 'a frame while the session list scrolls',
        value: `${percentile(frames, 0.5)} ms`,
        note: `95 of 100 within ${percentile(frames, 0.95)} ms`,
      },
      {
        name: `open a folder of ${SESSIONS} sessions`,
        value: `${percentile(folders, 0.5)} ms`,
        note: `95 of 100 within ${percentile(folders, 0.95)} ms (limit 300 ms)`,
      },
      {
        name: 'a frame while it scrolls',
        value: `${percentile(folderFrames, 0.5)} ms`,
        note: `95 of 100 within ${percentile(folderFrames, 0.95)} ms`,
      },
    ];
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true });
  }
}
