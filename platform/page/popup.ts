import { answerMain } from './main';

const openPopup = window.open.bind(window);

/** Further windows open out of one that is there: so they have neither tabs nor an address bar. */
export function openWindowsForMain(): void {
  answerMain('window:open', (features: string) => {
    openPopup('about:blank', '', features);
  });
}
