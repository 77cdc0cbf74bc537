import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createOrganisation } from '../main/store/directory';
import { computeDirectoryAggregates } from '../main/store/profiles';
import { listSessions } from '../main/store/sessions';
import { type BenchRow, measure } from './row';
import { withUserData } from './userData';

const SESSIONS = 5000;
const MENTIONS = 20;
const ORGANISATIONS = 200;

export default function (): Promise<BenchRow[]> {
  return withUserData(async (folder) => {
    for (let number = 0; number < SESSIONS; number++) writeSession(folder, number);
    for (let number = 0; number < ORGANISATIONS; number++) {
      await createOrganisation({ name: `Company ${number}` });
    }
    const aggregate = () => computeDirectoryAggregates('organisation');
    return [
      await measure(`list ${SESSIONS} sessions, first time`, listSessions),
      await measure(`list ${SESSIONS} sessions, again`, listSessions),
      await measure(`entities:aggregates over ${SESSIONS} sessions, first time`, aggregate),
      await measure(`entities:aggregates over ${SESSIONS} sessions, again`, aggregate),
    ];
  });
}

function writeSession(userData: string, number: number): void {
  const id = `20260101T090000-${number.toString(16).padStart(6, '0')}`;
  const path = join(userData, 'sessions', id);
  const longAgo = new Date('2026-01-01T10:00:00Z');
  for (const [name, files] of Object.entries({ mic: 5, system: 5, screenshots: 10 })) {
    mkdirSync(join(path, name), { recursive: true });
    for (let file = 0; file < files; file++) {
      const ending = name === 'screenshots' ? 'jpg' : 'wav';
      writeFileSync(join(path, name, `${String(file).padStart(6, '0')}.${ending}`), 'x');
    }
    utimesSync(join(path, name), longAgo, longAgo);
  }
  writeJson(join(path, 'session.json'), {
    schemaVersion: 1,
    id,
    title: `Meeting ${number}`,
    startedAt: new Date(longAgo.getTime() - number * 3_600_000).toISOString(),
    endedAt: longAgo.toISOString(),
    status: 'ready',
    sources: ['mic', 'system-audio', 'screenshots'],
    producedBy: 'orbelo@1.0.0',
    tags: ['budget', 'weekly'],
    space: 'business',
  });
  writeJson(join(path, 'mentions.json'), {
    schemaVersion: 1,
    sessionId: id,
    items: Array.from({ length: MENTIONS }, (_, item) => ({
      id: `m${item}`,
      kind: 'organization',
      name: `Company ${(number * 7 + item) % (2 * ORGANISATIONS)}`,
      aliases: [`The company ${item}`],
      sources: ['u1', 'u2'],
      reviewed: false,
    })),
  });
}

function writeJson(path: string, value: unknown): void {
  writeFileSync(path, JSON.stringify(value, null, 2));
}
