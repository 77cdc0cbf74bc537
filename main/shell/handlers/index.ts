import { unregisterAll } from '../../core/ipc';
import { registerAppHandlers } from './app';
import { registerHudHandlers } from './hud';
import { registerOrganisationsHandlers } from './organisations';
import { registerPeopleHandlers } from './people';
import { registerProjectsHandlers } from './projects';
import { registerRecordingHandlers } from './recording';
import { registerRelationsHandlers } from './relations';
import { registerSessionsHandlers } from './sessions';

/** Registers every request that the windows may send, one registrar for each area. */
export function registerAllIpcHandlers(): void {
  unregisterAll();
  registerAppHandlers();
  registerRecordingHandlers();
  registerSessionsHandlers();
  registerPeopleHandlers();
  registerOrganisationsHandlers();
  registerProjectsHandlers();
  registerRelationsHandlers();
  registerHudHandlers();
}
