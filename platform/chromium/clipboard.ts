import { COPY_TEXT } from '../shownDialogs';
import { framedWindow, pageOf } from './windows';

/** The browser holds the clipboard's content, so a window has to be there. */
export async function copyText(text: string): Promise<void> {
  const window = framedWindow();
  if (!window) throw new Error('no window is open to copy from');
  await (await pageOf(window)).ask(COPY_TEXT, text, { userGesture: true });
}
