import { hasXDisplay, openXDisplay } from './x11Display';

/**
 * Makes the X server keep the whole content of these windows, also of what other windows cover;
 * else a picture of one is black or foreign there. Returns the way to let go.
 */
export async function keepWindowContents(windowIds: number[]): Promise<() => void> {
  if (!hasXDisplay() || windowIds.length === 0) return () => {};
  const display = await openXDisplay();
  try {
    const composite = await display.extension('composite');
    const AUTOMATIC = 0;
    for (const id of windowIds) composite.RedirectWindow!(id, AUTOMATIC);
    await display.request('GetInputFocus'); // done by now; a window that has gone is no matter
  } catch {
    // a server without the extension: the pictures are as good as they can be
  }
  return display.close; // the server undoes it with the connection
}
