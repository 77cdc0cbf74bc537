import type { Session, Space } from '../../shared/session';
import { detachSessionFromSpaceMismatchedFolders } from './folders';
import { cut } from './foundations';
import { updateSessionRecord } from './sessionFolder';

// What the user changes about a session as a whole. Each answers the new record; a field without a
// value is removed rather than stored empty.

/** A title that was applied settles a suggested one too. */
export async function updateSessionTitle(sessionId: string, title: string): Promise<Session> {
  const trimmed = title.trim();
  if (!trimmed) throw new Error('title cannot be empty');
  if (trimmed.length > 512) throw new Error('title too long');
  return edit(sessionId, { title: trimmed, suggestedTitle: undefined });
}

export async function setSuggestedTitle(sessionId: string, title: string): Promise<Session> {
  return edit(sessionId, { suggestedTitle: cut(title.trim(), 512) || undefined });
}

export async function setFavorite(sessionId: string, favorite: boolean): Promise<Session> {
  return edit(sessionId, { favorite: favorite || undefined });
}

export async function setOwnerExcluded(sessionId: string, excluded: boolean): Promise<Session> {
  return edit(sessionId, { ownerExcluded: excluded || undefined });
}

/** The session leaves the manual folders of other spaces, also when it was in this space before. */
export async function setSessionSpace(sessionId: string, space: Space): Promise<Session> {
  const session = await edit(sessionId, { space });
  await detachSessionFromSpaceMismatchedFolders(sessionId, space);
  return session;
}

export async function setTags(sessionId: string, tags: string[]): Promise<Session> {
  const normalised = normalizeTags(tags);
  return edit(sessionId, { tags: normalised.length > 0 ? normalised : undefined });
}

/** In lower case and each once, so that two spellings of a tag don't part. */
export function normalizeTags(tags: string[]): string[] {
  return [...new Set(tags.map((tag) => cut(tag.trim().toLowerCase(), 64)).filter(Boolean))];
}

function edit(sessionId: string, changes: Partial<Session>): Promise<Session> {
  return updateSessionRecord(sessionId, (session) => ({ ...session, ...changes }));
}
