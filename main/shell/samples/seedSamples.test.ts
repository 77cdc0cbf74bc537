import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { parseSessionFile } from '../../../shared/sessionFiles';
import { readArtifact } from '../../store/artifacts';
import { sessionDir, sessionsRoot, userDataFile } from '../../store/foundations';
import { listExtractions } from '../../store/readings';
import { listSessionMeta } from '../../store/sessions';
import { writeSession } from '../../store/testSessions';
import { initMainI18n } from '../i18n';
import { seedSamplesIfNeeded, toUtterances } from './seedSamples';

const marker = userDataFile('.orbelo-samples-v1');
const titles = async () => (await listSessionMeta()).map(({ title }) => title).sort();

// Timelines are still being written when the seeding has ended.
const removeSessions = () => rm(sessionsRoot(), { recursive: true, force: true, maxRetries: 5 });

beforeEach(async () => {
  await rm(marker, { force: true });
  await removeSessions();
});

test('a first start shows a lecture with cards and a meeting with tasks and decisions', async () => {
  await initMainI18n('en');
  await seedSamplesIfNeeded();
  expect(await titles()).toEqual(['Welcome to Brivana', 'Welcome to Orbelo — sample meeting']);

  const cards = await readArtifact('brivana-welcome', 'flashcards');
  expect(cards?.items.map(({ id, sources }) => [id, sources?.[0]])).toEqual(
    [0, 1, 2, 3, 4, 5].map((card) => [`a${card}`, `u${card + 1}`]),
  );
  expect(Object.keys(cards?.items[2]?.fields ?? {})).toEqual(['front', 'back', 'note']);
  expect((await listExtractions('brivana-welcome'))[0]?.lensId).toBe('student');
  const read = (name: string) => readFile(join(sessionDir('orbelo-welcome'), name), 'utf8');
  expect(parseSessionFile('tasks.json', await read('tasks.json')).items).toHaveLength(3);
  expect(parseSessionFile('decisions.json', await read('decisions.json')).items).toHaveLength(2);
  // No text was looked up under a key that the catalogs lack.
  for (const name of ['transcript.json', 'tasks.json', 'decisions.json', 'summary.md']) {
    expect(await read(name)).not.toContain('sample.');
  }
});

test('they speak Norwegian on a Norwegian system, and once deleted they stay away', async () => {
  await initMainI18n('nb');
  await seedSamplesIfNeeded();
  expect(await titles()).toEqual(['Velkommen til Brivana', 'Velkommen til Orbelo — eksempelmøte']);
  await removeSessions();
  await seedSamplesIfNeeded();
  expect(await titles()).toEqual([]);
});

test('a profile with sessions gets none, one with hidden files does', async () => {
  await writeSession('mine');
  await seedSamplesIfNeeded();
  expect(await titles()).toEqual(['mine']);
  await readFile(marker);

  await rm(marker);
  await rm(sessionDir('mine'), { recursive: true });
  await writeFile(join(sessionsRoot(), '.DS_Store'), '');
  await seedSamplesIfNeeded();
  expect(await readdir(sessionsRoot())).toHaveLength(3);
});

test('a paragraph lasts as long as it takes to say, from 2 to 30 seconds', () => {
  const lengths = [131, 277, 30, 436, 2000];
  const spans = toUtterances(lengths.map((length) => 'x'.repeat(length)));
  expect(spans.map(({ startSec, endSec }) => [startSec, endSec])).toEqual([
    [0, 9],
    [9, 28],
    [28, 30],
    [30, 60],
    [60, 90],
  ]);
});
