import {
  COPY_TEXT,
  NOTIFICATION_CLICK,
  SHOW_FILES,
  SHOW_MESSAGE,
  SHOW_NOTIFICATION,
} from '../shownDialogs';
import { showFileDialog } from './fileDialog';
import { answerMain, tellMain } from './main';
import { showMessageBox } from './messageBox';

/** What only a page can do, for the main process. */
export function serveMain(): void {
  answerMain(SHOW_MESSAGE, showMessageBox);
  answerMain(SHOW_FILES, showFileDialog);
  answerMain(SHOW_NOTIFICATION, showNotification);
  answerMain(COPY_TEXT, copyText);
}

function showNotification(shown: { id: number; title: string; body: string }): void {
  const notification = new Notification(shown.title, { body: shown.body });
  notification.addEventListener('click', () => tellMain(NOTIFICATION_CLICK, shown.id));
}

/** The newer way, `navigator.clipboard`, refuses while the window isn't in front. */
function copyText(text: string): void {
  const fill = (event: ClipboardEvent) => {
    event.clipboardData?.setData('text/plain', text);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('copy', fill, { capture: true });
  const isCopied = document.execCommand('copy');
  removeEventListener('copy', fill, { capture: true });
  if (!isCopied) throw new Error('the text could not be copied');
}
