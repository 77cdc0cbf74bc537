import type { FileFilter } from '../index';
import type { Page } from './page';

/** The browser's own chooser, which is the system's. Answers the path of the chosen file, or null. */
export async function chooseFile(page: Page, filters: FileFilter[]): Promise<string | null> {
  const accept = filters.flatMap(({ extensions }) => extensions.map((name) => `.${name}`)).join();
  const { result } = await page.send('Runtime.evaluate', {
    expression: `new Promise((resolve) => {
      const input = document.createElement('input');
      input.type = 'file';
      input.accept = ${JSON.stringify(accept)};
      input.onchange = () => resolve(input.files[0] ?? null);
      input.oncancel = () => resolve(null);
      input.click();
    })`,
    userGesture: true, // else the page may not open it
    awaitPromise: true,
  });
  if (!result.objectId) return null;
  const { path } = await page.send('DOM.getFileInfo', { objectId: result.objectId });
  return path || null; // a file that a page made up has none
}
