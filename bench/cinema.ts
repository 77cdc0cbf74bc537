import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { SAMPLE_RATE, wavHeader } from '../main/recording/sound/wav';
import { sessionRow, startApp } from '../test/app';
import { makeProfile, sessionFolder, writeMeeting } from '../test/profile';
import type { BenchRow } from './row';

// A drag along the time line of an hour in the cinema. Measured in the page, frame by frame.

const LENGTH_SEC = 3600;
const PICTURE_EVERY_SEC = 2;

const MEASURE = `(async () => {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const cinema = document.querySelector('[role=dialog]');
  const track = cinema.querySelector('footer > :last-child');
  const playhead = track.querySelector('[style*="--at"]');
  const picture = cinema.querySelector('img');
  const { left, width, top } = track.getBoundingClientRect();
  const shownSec = () => Number(/(\\d+)\\.jpg/.exec(picture.src)[1]);
  const atRest = [];
  for (let last = await nextFrame(); atRest.length < 120; ) {
    const now = await nextFrame();
    atRest.push(now - last);
    last = now;
  }
  const frames = [];
  const shown = [];
  let latePlayheads = 0;
  let last = await nextFrame();
  for (let step = 0; step <= 300; step++) {
    // There and back, as fast as a hand does it.
    const part = 0.5 + 0.45 * Math.sin(step / 30);
    const at = { clientX: left + part * width, clientY: top + 6, buttons: 1, bubbles: true };
    track.dispatchEvent(new MouseEvent('mousemove', at));
    const now = await nextFrame();
    if (Math.abs(parseFloat(playhead.style.getPropertyValue('--at')) / 100 - part) > 0.001) latePlayheads++;
    frames.push(now - last);
    shown.push(shownSec());
    last = now;
  }
  const wanted = Math.floor(parseFloat(playhead.style.getPropertyValue('--at')) / 100 * ${LENGTH_SEC});
  const start = performance.now();
  while (Math.abs(shownSec() - wanted) > ${PICTURE_EVERY_SEC}) {
    if (performance.now() - start > 5000) throw new Error('the last picture never came');
    await nextFrame();
  }
  return { atRest, frames, latePlayheads, pictures: new Set(shown).size, lastPictureMs: performance.now() - start };
})()`;

export default async function (): Promise<BenchRow[]> {
  const userData = await makeProfile({ titles: ['An hour'] });
  await writeMeeting(userData, {
    lines: Array.from({ length: LENGTH_SEC / 2 }, (_, index) => `We talked about gate ${index}.`),
  });
  await writeRecording(sessionFolder(userData));
  const app = await startApp({ userData });
  try {
    const page = app.window;
    await sessionRow(page).first().click();
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    const player = page.getByRole('region', { name: /^Space/ });
    await player.hover();
    await player.getByRole('button', { name: /^Full view/ }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'play' }).waitFor();
    const { atRest, frames, latePlayheads, pictures, lastPictureMs } = (await page.evaluate(
      MEASURE,
    )) as {
      atRest: number[];
      frames: number[];
      latePlayheads: number;
      pictures: number;
      lastPictureMs: number;
    };
    return [
      {
        name: 'a frame while the time line of an hour is dragged',
        value: `${within(0.5, frames)} ms`,
        note: `95 of 100 within ${within(0.95, frames)} ms (limit: 60 a second; at rest ${within(0.95, atRest)} ms); playhead late in ${latePlayheads} of ${frames.length}`,
      },
      {
        name: 'its picture after the hand stands still',
        value: `${lastPictureMs.toFixed(0)} ms`,
        note: `${pictures} pictures shown on the way`,
      },
    ];
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true });
  }
}

function within(share: number, frames: number[]): string {
  const sorted = frames.toSorted((a, b) => a - b);
  return (sorted[Math.ceil(sorted.length * share) - 1] ?? 0).toFixed(1);
}

async function writeRecording(folder: string): Promise<void> {
  const path = join(folder, 'session.json');
  const session = JSON.parse(await readFile(path, 'utf8'));
  const endedAt = new Date(Date.parse(session.startedAt) + LENGTH_SEC * 1000).toISOString();
  await writeFile(path, JSON.stringify({ ...session, endedAt }));

  await mkdir(join(folder, 'mic'));
  const sound = Buffer.alloc(LENGTH_SEC * SAMPLE_RATE * 2);
  const wav = Buffer.concat([wavHeader(sound.byteLength), sound]);
  await writeFile(join(folder, 'mic/000000.wav'), wav);

  await mkdir(join(folder, 'screenshots'));
  const line = (_: unknown, y: number) =>
    `<text x="90" y="${y * 30}" font-size="22">What a screen full of text takes to be drawn, line ${y}: the gate readers open in Molde.</text>`;
  const page = `<svg width="1920" height="1080"><rect width="100%" height="100%" fill="#fff"/>${Array.from({ length: 36 }, line).join('')}</svg>`;
  const picture = await sharp(Buffer.from(page)).jpeg().toBuffer();
  for (let sec = 0; sec < LENGTH_SEC; sec += PICTURE_EVERY_SEC) {
    await writeFile(join(folder, 'screenshots', `${String(sec).padStart(6, '0')}.jpg`), picture);
  }
}
