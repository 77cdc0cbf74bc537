import { rm } from 'node:fs/promises';
import { sessionRow, startApp } from '../test/app';
import { makeProfile, writeMeeting } from '../test/profile';
import { type BenchRow, percentile } from './row';

// The page of a meeting of three hours. Measured in the page, to the frame that shows the result.

const UTTERANCES = 6000;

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
  const shown = async (selector) => {
    const start = performance.now();
    while (performance.now() - start < 10000) {
      const found = document.querySelector(selector);
      if (found) return found;
      await nextFrame();
    }
    throw new Error(selector + ' never came');
  };
  const button = (text) =>
    [...document.querySelectorAll('article button')].find((one) => one.textContent.includes(text));
  const rows = document.querySelectorAll('[aria-label="sessions"] button');

  const openings = [];
  for (let round = 0; round < 7; round++) {
    rows[1].click();
    await painted();
    const start = performance.now();
    rows[0].click();
    await shown('article .prose');
    await shown('article [data-sec]');
    await painted();
    openings.push(performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve, 200));
  }

  document.querySelector('article [title="Edit summary"]').click();
  const editor = await shown('[contenteditable]');
  getSelection().selectAllChildren(editor.querySelector('p'));
  getSelection().collapseToEnd();
  const keys = [];
  for (const letter of 'What is typed into a summary is there within a frame, always. '.repeat(2)) {
    // As fast as people type, with a pause after each word, in which the text is stored.
    await new Promise((resolve) => setTimeout(resolve, letter === ' ' ? 450 : 40));
    const start = performance.now();
    document.execCommand('insertText', false, letter);
    await painted();
    keys.push(performance.now() - start);
  }

  button('Edit').click();
  await painted();
  button('raw transcript').click();
  const list = (await shown('article ol time')).closest('ol').parentElement;
  const frames = [];
  let last = await nextFrame();
  for (let step = 0; step < 200; step++) {
    list.scrollTop += 400;
    const now = await nextFrame();
    frames.push(now - last);
    last = now;
  }
  return { openings, keys, frames };
})()`;

export default async function (): Promise<BenchRow[]> {
  const userData = await makeProfile({ titles: ['Three hours', 'Stand-up'] });
  const paragraph = 'The gate readers open in **Molde** on 1 September, later than planned.\n\n';
  await writeMeeting(userData, {
    lines: Array.from({ length: UTTERANCES }, (_, index) => `We talked about gate ${index} again.`),
    'summary.md': paragraph.repeat(40),
    tasks: Array.from({ length: 30 }, (_, index) => `Order the poles of gate ${index}`),
  });
  const app = await startApp({ userData });
  try {
    await sessionRow(app.window).first().waitFor();
    const { openings, keys, frames } = (await app.window.evaluate(MEASURE)) as Record<
      'openings' | 'keys' | 'frames',
      number[]
    >;
    return [
      row(`open a meeting of ${UTTERANCES} utterances`, openings, '300 ms'),
      row('a key in the summary editor', keys, 'a frame'),
      row('a frame while its transcript scrolls', frames, 'no frame dropped'),
    ];
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true });
  }
}

function row(name: string, values: number[], limit: string): BenchRow {
  return {
    name,
    value: `${percentile(values, 0.5)} ms`,
    note: `95 of 100 within ${percentile(values, 0.95)} ms (limit: ${limit})`,
  };
}
