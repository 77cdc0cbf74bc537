import { hasXDisplay, openXDisplay, type XDisplay } from './x11Display';

/**
 * Makes the X server keep the whole content of these windows, also of what other windows cover;
 * else a picture of one is black or foreign there. Returns the way to let go.
 */
export async function keepWindowContents(windowIds: number[]): Promise<() => void> {
  if (!hasXDisplay() || windowIds.length === 0) return () => {};
  const display = await openXDisplay();
  await redirect(display, windowIds);
  return display.close;
}

export interface ContentWatch {
  /** Whether anything was drawn since the last call; null when nobody tells. */
  hasChanged(): boolean | null;
  stop(): void;
}

/** Watches one window, or the whole desktop, and keeps its content whole meanwhile. */
export async function watchContents(windowId: number | null): Promise<ContentWatch> {
  if (!hasXDisplay()) return { hasChanged: () => null, stop() {} };
  const display = await openXDisplay();
  if (windowId !== null) await redirect(display, [windowId]);

  let changed: boolean | null = true;
  let askAgain = () => {};
  try {
    const damage = await display.extension('damage');
    const watch = display.newId();
    const ONCE = 3; // one event until the damage is taken away
    damage.Create!(watch, windowId ?? display.root, ONCE);
    askAgain = () => damage.Subtract!(watch, 0, 0);
    display.onEvent((event) => {
      if (event.name === 'DamageNotify') changed = true;
    });
    display.onEnd(() => {
      changed = null;
    });
  } catch {
    changed = null; // a server without the extension
  }
  return {
    hasChanged() {
      const answer = changed;
      if (answer) {
        changed = false;
        askAgain();
      }
      return answer;
    },
    stop: display.close,
  };
}

/** The server undoes it when the connection closes. */
async function redirect(display: XDisplay, windowIds: number[]): Promise<void> {
  try {
    const composite = await display.extension('composite');
    const AUTOMATIC = 0;
    for (const id of windowIds) composite.RedirectWindow!(id, AUTOMATIC);
    await display.request('GetInputFocus'); // done by now; a window that has gone is no matter
  } catch {
    // a server without the extension: the pictures are as good as they can be
  }
}
