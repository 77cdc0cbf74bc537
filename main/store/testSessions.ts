import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Session } from '../../shared/session';
import type { MentionItem } from '../../shared/sessionFiles';
import { sessionDir } from './foundations';

/** For tests: writes a session's folder with a record and any further files. */
export async function writeSession(
  id: string,
  record: Partial<Session> = {},
  files: Record<string, unknown> = {},
): Promise<string> {
  const session: Session = {
    schemaVersion: 1,
    id,
    title: id,
    startedAt: '2026-01-01T09:00:00.000Z',
    status: 'ready',
    sources: ['mic'],
    producedBy: 'orbelo@1.0.0',
    space: 'business',
    ...record,
  };
  for (const [name, content] of Object.entries({ 'session.json': session, ...files })) {
    const path = join(sessionDir(id), name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, typeof content === 'string' ? content : JSON.stringify(content));
  }
  return sessionDir(id);
}

/** For tests: the content of a `transcript.json`, `tasks.json` and so on. */
export function document(sessionId: string, content: object): object {
  return { schemaVersion: 1, sessionId, ...content };
}

/** For tests: one entry of a `mentions.json`. */
export function mention(
  id: string,
  kind: MentionItem['kind'],
  name: string,
  rest: Partial<MentionItem> = {},
): MentionItem {
  return { id, kind, name, sources: [], reviewed: false, ...rest };
}
