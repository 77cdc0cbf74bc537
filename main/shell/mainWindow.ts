import { type AppWindow, platform } from '../../platform';
import { tMain } from './i18n';

/** Opens the window in which the user works; its page loads while this returns. */
export function createWindow(): AppWindow {
  const window = platform.windows.open({
    query: isVisualRegression() ? { vrt: '1' } : {},
    width: 1200,
    height: 800,
    minWidth: 800,
    minHeight: 600,
    backgroundColor: '#0a0a0a',
    show: false,
  });
  window.on('ready-to-show', () => window.show());
  // Side windows don't keep the program running: without this one nobody could reach it any more.
  window.on('closed', platform.app.quit);
  window.on('stays-open', (leave) => askToLoseSound(window, leave));
  window.on('console', ({ level, text, source, line }) => {
    console.error(`[renderer ${level}] ${text}  (${source}:${line})`);
  });
  window.on('load-failed', ({ code, description, url }) => {
    console.error(`[renderer did-fail-load] ${code} ${description} ${url}`);
  });
  window.on('foreign-address', (url) => {
    platform.system.openAddress(url).catch((error) => console.error(`[renderer] ${error}`));
  });
  return window;
}

let isAsking = false;

/** The end of a recording that the disk doesn't take is in the window's memory only. */
async function askToLoseSound(window: AppWindow, leave: () => void): Promise<void> {
  if (isAsking) return;
  isAsking = true;
  const question = platform.dialogs.message(
    {
      kind: 'question',
      message: tMain('recording.soundUnsavedTitle'),
      detail: tMain('recording.soundUnsavedBody'),
      buttons: [tMain('common.cancel'), tMain('recording.closeAnyway')],
      cancelIndex: 0,
    },
    window,
  );
  const answer = await question.finally(() => {
    isAsking = false;
  });
  if (answer === 1) leave();
}

/** With a frozen clock and without animations, pictures of the pages can be compared. */
function isVisualRegression(): boolean {
  return !platform.app.isPackaged && platform.app.args.includes('--orbelo-vrt');
}
