import { done, registerHandler } from '../../core/ipc';
import { readVideoManifest } from '../../recording/capture/video';
import { recoverSession } from '../../recording/recover';
import { trimSession } from '../../recording/trim';
import {
  setFavorite,
  setOwnerExcluded,
  setSessionSpace,
  setSuggestedTitle,
  setTags,
  updateSessionTitle,
} from '../../store/sessionEdits';
import { deleteSession, getSession, listSessions, revealSession } from '../../store/sessions';
import { setThumbnail } from '../../store/thumbnail';

export function registerSessionsHandlers(): void {
  registerHandler('sessions:list', async () => ({ items: await listSessions() }));
  registerHandler('sessions:get', ({ sessionId }) => getSession(sessionId));
  registerHandler('sessions:reveal', async ({ sessionId }) => {
    await revealSession(sessionId);
    return {};
  });
  registerHandler('sessions:delete', async ({ sessionId, scope }) => ({
    bytesFreed: await deleteSession(sessionId, scope),
  }));
  registerHandler('sessions:setThumbnail', async (cover) => ({
    ...done,
    thumbnailPath: await setThumbnail(cover),
  }));
  registerHandler('sessions:trim', async ({ sessionId, ...kept }) => ({
    ...done,
    ...(await trimSession(sessionId, kept)),
  }));
  registerHandler('sessions:repair', ({ sessionId }) => recoverSession(sessionId));
  registerHandler('sessions:updateTitle', async ({ sessionId, title }) => {
    await updateSessionTitle(sessionId, title);
    return done;
  });
  registerHandler('sessions:setSuggestedTitle', async ({ sessionId, title }) => {
    await setSuggestedTitle(sessionId, title);
    return done;
  });
  registerHandler('sessions:setTags', async ({ sessionId, tags }) => {
    const session = await setTags(sessionId, tags);
    return { ...done, tags: session.tags ?? [] };
  });
  registerHandler('sessions:setFavorite', async ({ sessionId, favorite }) => {
    const session = await setFavorite(sessionId, favorite);
    return { ...done, favorite: session.favorite === true };
  });
  registerHandler('sessions:setSpace', async ({ sessionId, space }) => {
    const session = await setSessionSpace(sessionId, space);
    return { ...done, space: session.space };
  });
  registerHandler('sessions:setOwnerExcluded', async ({ sessionId, excluded }) => {
    const session = await setOwnerExcluded(sessionId, excluded);
    return { ...done, ownerExcluded: session.ownerExcluded === true };
  });
  registerHandler('video:getManifest', async ({ sessionId }) => ({
    manifest: await readVideoManifest(sessionId),
  }));
}
