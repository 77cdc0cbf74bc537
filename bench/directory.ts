import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { startApp } from '../test/app';
import { makeProfile, sessionFolder, sessionId } from '../test/profile';
import type { BenchRow } from './row';

const PEOPLE = 500;
const ORGANISATIONS = 300;
const PROJECTS = 100;
const SESSIONS = 1000;

/** Measured in the page, from the click to the frame that shows the records. */
const measure = (page: string) => `(async () => {
  const entry = (name) =>
    [...document.querySelectorAll('nav button')].find((row) => row.textContent === name);
  const nextFrame = () => new Promise(requestAnimationFrame);
  const openings = [];
  for (let round = 0; round < 8; round++) {
    entry('Search').click();
    await new Promise((resolve) => setTimeout(resolve, 300));
    const start = performance.now();
    entry('${page}').click();
    while (!document.querySelector('main li[draggable]')) await nextFrame();
    await new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
    openings.push(performance.now() - start);
  }
  return openings;
})()`;

export default async function (): Promise<BenchRow[]> {
  const titles = Array.from({ length: SESSIONS }, (_, number) => `Meeting ${number}`);
  const userData = await makeProfile({ titles });
  await writeDirectory(userData);
  const app = await startApp({ userData });
  try {
    await app.window.getByRole('list', { name: 'sessions' }).getByRole('button').first().waitFor();
    const rows: BenchRow[] = [];
    for (const [page, count] of [
      ['Organisations', ORGANISATIONS],
      ['Projects', PROJECTS],
      ['People', PEOPLE],
    ] as const) {
      const openings = (await app.window.evaluate(measure(page))) as number[];
      const [first = 0, ...later] = openings;
      const median = later.sort((a, b) => a - b)[Math.floor(later.length / 2)] ?? 0;
      rows.push({
        name: `open ${count} ${page.toLowerCase()} with ${SESSIONS} meetings`,
        value: `${median.toFixed(0)} ms`,
        note: `the first time ${first.toFixed(0)} ms (limit 300 ms)`,
      });
    }
    return rows;
  } finally {
    await app.stop();
    await rm(userData, { recursive: true, force: true });
  }
}

/** Everybody works somewhere; four of them were at each meeting, which was about a project. */
async function writeDirectory(userData: string): Promise<void> {
  const at = '2026-01-01T00:00:00.000Z';
  const records = (prefix: string, name: string, count: number) =>
    Array.from({ length: count }, (_, number) => ({
      ...{ id: `${prefix}${number}`, name: `${name} ${number}`, createdAt: at, updatedAt: at },
    }));
  const relations = Array.from({ length: PEOPLE }, (_, number) => ({
    ...{ id: `r${number}`, type: 'works_at', createdAt: at },
    ...{ aKind: 'person', aId: `p${number}` },
    ...{ bKind: 'organisation', bId: `o${number % ORGANISATIONS}` },
  }));
  const write = (path: string, value: object) =>
    writeFile(path, JSON.stringify({ schemaVersion: 1, ...value }));
  await Promise.all([
    write(join(userData, 'people.json'), { people: records('p', 'Person', PEOPLE) }),
    write(join(userData, 'organisations.json'), {
      organisations: records('o', 'Company', ORGANISATIONS),
    }),
    write(join(userData, 'projects.json'), { projects: records('pr', 'Project', PROJECTS) }),
    write(join(userData, 'relations.json'), { relations }),
    ...Array.from({ length: SESSIONS }, (_, session) =>
      write(join(sessionFolder(userData, session), 'mentions.json'), {
        sessionId: sessionId(session),
        items: [0, 1, 2, 3, 4].map((item) => ({
          ...{ id: `m${item}`, sources: [], reviewed: false },
          ...(item === 4
            ? { kind: 'project', name: `Project ${session % PROJECTS}` }
            : {
                ...{ kind: 'person', name: 'Somebody' },
                personId: `p${(session * 7 + item * 11) % PEOPLE}`,
              }),
        })),
      }),
    ),
  ]);
}
