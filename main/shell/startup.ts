import { setTimeout as delay } from 'node:timers/promises';
import { platform } from '../../platform';
import { BUILD } from '../../shared/build';
import { pushLlmConfigToWorker } from '../ai/llmConfig';
import { aiWorker } from '../ai/worker';
import { scheduleLeagueReport } from '../cloud/leagues';
import { holdArrivals, takeSecondStart } from '../cloud/sharing/arrivals';
import { schedulePush, startSync } from '../cloud/sync/sync';
import { initAutoUpdater } from '../cloud/updates';
import { allWritten } from '../core/files';
import { allAnswered } from '../core/ipc';
import { getSettings } from '../core/settings';
import { sampleMissedFrames } from '../recording/capture/importedFrames';
import { removeUnfinishedImports } from '../recording/importMedia';
import { applyGlobalRecordShortcut } from '../recording/quickRecord';
import { reconcileStaleSessions } from '../recording/recover';
import { migrateLegacyModels } from '../recording/transcription/modelFiles';
import { finishTrims } from '../recording/trim';
import { reconcileIndex } from '../search/reconcile';
import { removeTemporaryFiles } from '../store/leftovers';
import { studyAwards } from '../study/gamification';
import { registerAllIpcHandlers } from './handlers/index';
import { initMainI18n, resolveUiLanguage } from './i18n';
import { offerLegalImport } from './legalImport';
import { createWindow } from './mainWindow';
import { serveMediaAddresses } from './mediaAddresses';
import { installAppMenu } from './menu';
import { seedSamplesIfNeeded } from './samples/seedSamples';
import { startStudyReminders } from './studyReminders';

/** Looking through thousands of folders can wait until the user has found what they came for. */
const TIDY_AFTER_MS = 60_000;
/** Longer than any change of files takes; a request that waits for a model would take minutes. */
const LAST_REQUESTS_MS = 1000;

/**
 * Brings every service up before the window opens: its first request finds a handler, its first list
 * the repaired and the sample sessions.
 */
export async function startUp(): Promise<void> {
  await attempt('initMainI18n', async () => initMainI18n(resolveUiLanguage(await getSettings())));
  installAppMenu();
  serveMediaAddresses();
  // The embedded player refuses to run on a page that doesn't say who shows it.
  platform.addresses.setReferer(`www.${BUILD.videoHosts.embed}`, BUILD.website);
  registerAllIpcHandlers();
  studyAwards.add(scheduleLeagueReport);
  studyAwards.add(schedulePush);
  await repairRecordings();
  await attempt('legal import', offerLegalImport);
  await seedSamplesIfNeeded();
  const window = createWindow();
  window.on('reloaded', holdArrivals);
  platform.app.on('second-instance', takeSecondStart);

  platform.app.on('before-quit', () => aiWorker.stop());
  platform.app.on('will-quit', finishChanges);
  void attempt('resolveLlmConfig', pushLlmConfigToWorker);
  void attempt('migrateLegacyModels', migrateLegacyModels);
  // Further processes would only slow down the window's first picture.
  await new Promise<void>((resolve) => {
    window.on('ready-to-show', resolve);
    window.on('closed', resolve);
  });
  if (window.isDestroyed()) return;
  aiWorker.start();
  void attempt('search index reconcile', reconcileIndex);
  if (!platform.app.sharesUserData()) void attempt('pictures of imports', sampleMissedFrames);
  setTimeout(removeTemporaryFiles, TIDY_AFTER_MS).unref();
  void attempt('initAutoUpdater', initAutoUpdater);
  void attempt('applyGlobalRecordShortcut', async () =>
    applyGlobalRecordShortcut((await getSettings()).globalRecordShortcut),
  );
  startStudyReminders();
  void attempt('startSync', startSync);
}

/** Many a request changes several files, so each gets a moment to come to its end. */
async function finishChanges(): Promise<void> {
  await Promise.race([allAnswered(), delay(LAST_REQUESTS_MS)]);
  await allWritten();
}

async function repairRecordings(): Promise<void> {
  if (platform.app.sharesUserData()) return; // the other start may be recording
  void attempt('removal of unfinished imports', removeUnfinishedImports);
  await attempt('unfinished trims', finishTrims);
  const { recovered, markedError } = await reconcileStaleSessions();
  if (recovered === 0 && markedError === 0) return;
  console.error(
    `[startup] session reconcile: recovered ${recovered}, marked ${markedError} as 'error'`,
  );
}

/** No step that fails keeps the window from opening. */
async function attempt(step: string, run: () => unknown): Promise<void> {
  try {
    await run();
  } catch (error) {
    console.error(`[startup] ${step} failed: ${error}`);
  }
}
