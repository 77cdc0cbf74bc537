import { askInBlankPage } from './blankPage';
import type { Session } from './browser';
import { inLanguage } from './language';

const MOST = 3;
/** Crashes that lie further apart have nothing to do with each other. */
const IN_A_ROW_MS = 60_000;

/** Called at each crash of a page; true when loading it again would only crash it again, without end. */
export function crashCounter(): () => boolean {
  let crashes: number[] = [];
  return () => {
    const now = performance.now();
    crashes = [...crashes.filter((at) => now - at < IN_A_ROW_MS), now];
    if (crashes.length < MOST) return false;
    crashes = [];
    return true;
  };
}

/** Asks the user in the window whose page keeps crashing. */
export async function wantsAnotherTry(session: Session): Promise<boolean> {
  const texts = inLanguage({
    en: {
      message: 'This window keeps crashing',
      detail: 'What is saved on this computer stays as it is.',
      buttons: ['Try again', 'Close'],
    },
    nb: {
      message: 'Dette vinduet krasjer gang på gang',
      detail: 'Det som er lagret på denne maskinen, blir som det er.',
      buttons: ['Prøv igjen', 'Lukk'],
    },
  });
  const box = { title: 'Orbelo', icon: null, ...texts, defaultIndex: 0, cancelIndex: 1 };
  return (await askInBlankPage(session, box)) === 0;
}
