import { platform } from '../platform';
import { currentEdition, editionLabel } from '../shared/editions';
import { messageOf } from '../shared/messageOf';
import { initShareDeepLinks } from './cloud/sharing/arrivals';

// Whoever read the program's output may be gone by now.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});

// A fault in one task must not end a recording that runs beside it.
process.on('uncaughtException', (error) => console.error('[main]', error));

platform.app.setName(editionLabel(currentEdition()));
if (!(await initShareDeepLinks())) {
  platform.app.quit();
} else {
  // The rest of the program loads while the browser starts.
  const [, { startUp }] = await Promise.all([platform.app.start(), import('./shell/startup')]);
  await startUp().catch((error) => {
    console.error('[startup]', error);
    // Without a window nobody could end it.
    platform.app.fail(`Orbelo could not start: ${messageOf(error)}`);
  });
}
