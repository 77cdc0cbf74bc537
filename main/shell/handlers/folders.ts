import { done, registerHandler } from '../../core/ipc';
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

export function registerFoldersHandlers(): void {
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
