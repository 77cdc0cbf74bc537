import { registerHandler } from '../../core/ipc';
import { findMainWindow } from '../../core/mainWindow';
import { readVideoManifest } from '../../recording/capture/video';
import { recoverSession } from '../../recording/recover';
import { lensConfigForSession } from '../../store/folderMembers';
import {
  addSessionToFolder,
  createFolder,
  deleteFolder,
  moveFolder,
  readFolders,
  removeSessionFromFolder,
  renameFolder,
  setFolderAllowedLenses,
  setFolderColor,
  setFolderDefaultLens,
  updateDynamicMatch,
} from '../../store/folders';
import {
  addDecision,
  addTask,
  deleteDecision,
  deleteTask,
  updateDecision,
  updateSummary,
  updateTask,
  updateUtterance,
} from '../../store/itemEdits';
import {
  addVideoNote,
  listVideoNotes,
  readNotes,
  removeVideoNote,
  updateVideoNote,
  writeNotes,
} from '../../store/notes';
import {
  setFavorite,
  setOwnerExcluded,
  setSessionSpace,
  setSuggestedTitle,
  setTags,
  updateSessionTitle,
} from '../../store/sessionEdits';
import { deleteSession, getSession, listSessions, revealSession } from '../../store/sessions';
import { setSessionMenuOpen } from '../menu';

const done = { ok: true } as const;

export function registerSessionsHandlers(): void {
  registerSessions();
  registerFolders();
  registerSessionItems();
  registerWindowRequests();
}

function registerSessions(): void {
  registerHandler('sessions:list', async () => ({ items: await listSessions() }));
  registerHandler('sessions:get', ({ sessionId }) => getSession(sessionId));
  registerHandler('sessions:reveal', async ({ sessionId }) => {
    await revealSession(sessionId);
    return {};
  });
  registerHandler('sessions:delete', async ({ sessionId, scope }) => ({
    bytesFreed: await deleteSession(sessionId, scope),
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
}

function registerFolders(): void {
  registerHandler('folders:list', async () => ({ folders: (await readFolders()).folders }));
  registerHandler('folders:create', async (input) => ({ folder: await createFolder(input) }));
  registerHandler('folders:move', async ({ folderId, parentId }) => ({
    folder: await moveFolder(folderId, parentId),
  }));
  registerHandler('folders:rename', async ({ folderId, name }) => ({
    folder: await renameFolder(folderId, name),
  }));
  registerHandler('folders:delete', async ({ folderId }) => {
    await deleteFolder(folderId);
    return done;
  });
  registerHandler('folders:addSession', async ({ folderId, sessionId }) => ({
    folder: await addSessionToFolder(folderId, sessionId),
  }));
  registerHandler('folders:removeSession', async ({ folderId, sessionId }) => ({
    folder: await removeSessionFromFolder(folderId, sessionId),
  }));
  registerHandler('folders:update', async ({ folderId, match }) => ({
    folder: await updateDynamicMatch(folderId, match),
  }));
  registerHandler('folders:setColor', async ({ folderId, color }) => ({
    folder: await setFolderColor(folderId, color),
  }));
  registerHandler('folders:setDefaultLens', async ({ folderId, lensId }) => ({
    folder: await setFolderDefaultLens(folderId, lensId),
  }));
  registerHandler('folders:setAllowedLenses', async ({ folderId, lensIds }) => ({
    folder: await setFolderAllowedLenses(folderId, lensIds),
  }));
  registerHandler('folders:lensConfig', ({ sessionId }) => lensConfigForSession(sessionId));
}

function registerSessionItems(): void {
  registerHandler('video:getManifest', async ({ sessionId }) => ({
    manifest: await readVideoManifest(sessionId),
  }));
  registerHandler('transcript:updateUtterance', async ({ sessionId, utteranceId, text }) => {
    await updateUtterance(sessionId, utteranceId, text);
    return done;
  });
  registerHandler('summary:update', async ({ sessionId, text }) => {
    await updateSummary(sessionId, text);
    return done;
  });

  registerHandler('tasks:add', async ({ sessionId, ...task }) => {
    await addTask(sessionId, task);
    return done;
  });
  registerHandler('tasks:update', async ({ sessionId, taskId, patch }) => {
    await updateTask(sessionId, taskId, patch);
    return done;
  });
  registerHandler('tasks:delete', async ({ sessionId, taskId }) => {
    await deleteTask(sessionId, taskId);
    return done;
  });

  registerHandler('decisions:add', async ({ sessionId, ...decision }) => {
    await addDecision(sessionId, decision);
    return done;
  });
  registerHandler('decisions:update', async ({ sessionId, decisionId, patch }) => {
    await updateDecision(sessionId, decisionId, patch);
    return done;
  });
  registerHandler('decisions:delete', async ({ sessionId, decisionId }) => {
    await deleteDecision(sessionId, decisionId);
    return done;
  });

  registerHandler('notes:get', async ({ sessionId }) => ({ text: await readNotes(sessionId) }));
  registerHandler('notes:set', async ({ sessionId, text }) => {
    await writeNotes(sessionId, text);
    return done;
  });
  registerHandler('videoNotes:list', async ({ sessionId }) => ({
    notes: await listVideoNotes(sessionId),
  }));
  registerHandler('videoNotes:add', async ({ sessionId, seekSec, text }) => ({
    note: await addVideoNote(sessionId, seekSec, text),
  }));
  registerHandler('videoNotes:update', ({ sessionId, id, ...patch }) =>
    updateVideoNote(sessionId, id, patch),
  );
  registerHandler('videoNotes:remove', ({ sessionId, id }) => removeVideoNote(sessionId, id));
}

function registerWindowRequests(): void {
  registerHandler('ui:setSessionContext', ({ open }) => {
    setSessionMenuOpen(open);
    return {};
  });
  // Only the main window asks; another may have the focus by then.
  registerHandler('ui:setZoomFactor', ({ factor }) => {
    const window = findMainWindow();
    if (!window) return { factor: 1 };
    const applied = Math.min(2, Math.max(0.5, factor));
    window.setZoom(applied);
    return { factor: applied };
  });
  registerHandler('ui:getZoomFactor', () => ({ factor: findMainWindow()?.zoom() ?? 1 }));
}
