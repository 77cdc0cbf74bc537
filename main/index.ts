import { platform } from '../platform';
import { currentEdition, editionLabel } from '../shared/editions';
import { registerAllIpcHandlers } from './shell/handlers/index';
import { createWindow } from './shell/mainWindow';

platform.app.setName(editionLabel(currentEdition()));
platform.app.start();
platform.app.on('ready', () => {
  registerAllIpcHandlers();
  createWindow();
});
