import {
  createLeague,
  getLeague,
  getSocialState,
  joinLeague,
  leaveLeague,
  setDisplayName,
} from '../../cloud/leagues';
import {
  getMediaUsage,
  getUploadState,
  removeSessionMedia,
  uploadSessionAudio,
} from '../../cloud/media';
import { hasSyncFailed, isSyncEnabled, pairCreate, setSyncEnabled } from '../../cloud/sync/sync';
import { done, registerHandler } from '../../core/ipc';

/** The user's friends, phone and other devices. */
export function registerCloudHandlers(): void {
  registerHandler('social:get', getSocialState);
  registerHandler('social:setName', async ({ displayName }) => {
    await setDisplayName(displayName);
    return done;
  });
  registerHandler('social:create', ({ name, displayName }) => createLeague(name, displayName));
  registerHandler('social:join', ({ code, displayName }) => joinLeague(code, displayName));
  registerHandler('social:league', ({ code }) => getLeague(code));
  registerHandler('social:leave', async ({ code }) => {
    await leaveLeague(code);
    return done;
  });

  registerHandler('sync:status', async () => ({
    enabled: await isSyncEnabled(),
    hasFailed: hasSyncFailed(),
  }));
  registerHandler('sync:setEnabled', async ({ enabled }) => {
    await setSyncEnabled(enabled);
    return done;
  });
  registerHandler('sync:pairCreate', pairCreate);

  registerHandler('media:usage', getMediaUsage);
  registerHandler('media:uploadAudio', ({ sessionId }) => uploadSessionAudio(sessionId));
  registerHandler('media:uploadState', ({ sessionId }) => getUploadState(sessionId));
  registerHandler('media:remove', async ({ sessionId, kind }) => {
    await removeSessionMedia(sessionId, kind);
    return done;
  });
}
