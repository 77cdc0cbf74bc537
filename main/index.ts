import { platform } from '../platform';
import { currentEdition, editionLabel } from '../shared/editions';

// Whoever read the program's output may be gone by now.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

// A fault in one task must not end a recording that runs beside it.
process.on('uncaughtException', (error) => console.error('[main]', error));

platform.app.setName(editionLabel(currentEdition()));
// Unpackaged builds may run side by side.
if (platform.app.isPackaged && !platform.app.requestSingleInstanceLock()) {
  platform.app.quit();
} else {
  platform.app.start();
  const { startUp } = await import('./shell/startup'); // loads while the browser starts
  await startUp();
}
