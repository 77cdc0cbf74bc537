import { unregisterAll } from '../../core/ipc';
import { registerAIHandlers } from './ai';
import { registerAppHandlers } from './app';
import { registerGeneratorHandlers } from './generators';
import { registerHudHandlers } from './hud';
import { registerOpenDialogHandlers } from './openDialogs';
import { registerOrganisationsHandlers } from './organisations';
import { registerPeopleHandlers } from './people';
import { registerPermissionHandlers } from './permissions';
import { registerProjectsHandlers } from './projects';
import { registerRecordingHandlers } from './recording';
import { registerRelationsHandlers } from './relations';
import { registerSearchHandlers } from './search';
import { registerSessionsHandlers } from './sessions';
import { registerSettingsHandlers } from './settings';
import { registerStudyHandlers } from './study';
import { registerTranscriptionHandlers } from './transcription';
import { registerUpdateHandlers } from './updates';
import { registerWhisperModelHandlers } from './whisperModels';

/** Registers every request that the windows may send, one registrar for each area. */
export function registerAllIpcHandlers(): void {
  unregisterAll();
  registerAppHandlers();
  registerPermissionHandlers();
  registerAIHandlers();
  registerRecordingHandlers();
  registerSessionsHandlers();
  registerSearchHandlers();
  registerPeopleHandlers();
  registerOrganisationsHandlers();
  registerProjectsHandlers();
  registerRelationsHandlers();
  registerStudyHandlers();
  registerTranscriptionHandlers();
  registerGeneratorHandlers();
  registerSettingsHandlers();
  registerWhisperModelHandlers();
  registerHudHandlers();
  registerOpenDialogHandlers();
  registerUpdateHandlers();
}
