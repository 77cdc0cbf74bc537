import { mkdir, mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Session } from '../shared/session';
import { defaultSettings, type Settings } from '../shared/settings';

const FIRST_START_MS = Date.parse('2025-06-02T07:04:00Z');

/** The user data folder of someone who has finished the setup and recorded some meetings, newest first. */
export async function makeProfile({
  titles = [],
  settings = {},
}: {
  titles?: string[];
  settings?: Partial<Settings>;
} = {}): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-profile-'));
  await writeJson(join(folder, 'settings.json'), {
    ...defaultSettings(),
    setupComplete: true,
    ...settings,
  });
  await Promise.all(titles.map((title, number) => writeSession(folder, title, number)));
  return folder;
}

/** The folder of a session of this profile, counted as in `titles`. */
export function sessionFolder(userData: string, number = 0): string {
  return join(userData, 'sessions', sessionId(number));
}

export function sessionId(number = 0): string {
  return `20250602T070400-${number.toString(16).padStart(6, '0')}`;
}

interface Texts {
  'summary.md'?: string;
  tasks?: string[];
  decisions?: string[];
}

/** What was said in a session by two speakers, with its summary, tasks and decisions. */
export async function writeMeeting(
  userData: string,
  { lines = LINES, ...texts }: { lines?: string[] } & Texts = {},
  number = 0,
): Promise<void> {
  const folder = sessionFolder(userData, number);
  await writeJson(join(folder, 'transcript.json'), {
    schemaVersion: 1,
    sessionId: sessionId(number),
    language: 'en',
    speakers: [
      { id: 'spk_self', label: 'You' },
      { id: 'spk_others', label: 'Others' },
    ],
    utterances: lines.map((text, index) => ({
      id: `u${index}`,
      speakerId: index % 2 ? 'spk_others' : 'spk_self',
      startSec: index * 2,
      endSec: index * 2 + 2,
      text,
    })),
  });
  await writeTexts(folder, number, texts);
}

const LINES = [
  'Good morning.',
  'The cat of bilettverke is in the catalogue.',
  'I will order poles.',
];

/** A further reading of the first session, called "Board". */
export async function writeReading(
  userData: string,
  id: string,
  texts: Texts,
  lensId = 'meetings',
): Promise<void> {
  const reading = { lensId, createdAt: AT, updatedAt: AT };
  await writeJson(join(sessionFolder(userData), 'extractions.json'), {
    schemaVersion: 1,
    extractions: [
      { ...reading, id: 'primary' },
      { ...reading, id, label: 'Board' },
    ],
  });
  const folder = join(sessionFolder(userData), 'extractions', id);
  await mkdir(folder, { recursive: true });
  await writeTexts(folder, 0, texts);
}

const AT = '2025-06-02T08:00:00.000Z';

async function writeTexts(folder: string, number: number, texts: Texts): Promise<void> {
  const { tasks = ['Order poles', 'Call bilettverke'], decisions = ['Paper tickets stay'] } = texts;
  const list = (items: object[]) => ({
    schemaVersion: 1,
    sessionId: sessionId(number),
    items: items.map((item, index) => ({
      id: `i${index}`,
      sources: ['u1'],
      reviewed: false,
      ...item,
    })),
  });
  await Promise.all([
    writeFile(join(folder, 'summary.md'), texts['summary.md'] ?? 'We asked bilettverke.\n'),
    writeJson(join(folder, 'tasks.json'), list(tasks.map((title) => ({ title })))),
    writeJson(join(folder, 'decisions.json'), list(decisions.map((text) => ({ text })))),
  ]);
}

async function writeSession(userData: string, title: string, number: number): Promise<void> {
  const id = sessionId(number);
  const startedAtMs = FIRST_START_MS - number * 3_600_000;
  const session: Session = {
    schemaVersion: 1,
    id,
    title,
    startedAt: new Date(startedAtMs).toISOString(),
    endedAt: new Date(startedAtMs + 1_800_000).toISOString(),
    status: 'ready',
    sources: ['mic'],
    producedBy: 'orbelo@0.1.0',
    space: 'business',
    tags: ['weekly'],
  };
  await mkdir(join(userData, 'sessions', id), { recursive: true });
  await writeJson(join(userData, 'sessions', id, 'session.json'), session);
}

export function writeJson(path: string, value: unknown): Promise<void> {
  return writeFile(path, JSON.stringify(value, null, 2));
}
