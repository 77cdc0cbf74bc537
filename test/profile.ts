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

async function writeSession(userData: string, title: string, number: number): Promise<void> {
  const id = `20250602T070400-${number.toString(16).padStart(6, '0')}`;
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

function writeJson(path: string, value: unknown): Promise<void> {
  return writeFile(path, JSON.stringify(value, null, 2));
}
