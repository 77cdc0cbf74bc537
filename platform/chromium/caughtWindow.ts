import { hasXDisplay, openXDisplay } from './x11Display';

/** A new window of the browser that nobody has seen yet. */
export interface CaughtWindow {
  id: number;
  /**
   * Puts it on the screen, where the browser has placed it meanwhile. One that the window manager doesn't
   * manage stands above all others, also above one that fills the screen, and never gets the keyboard.
   */
  release(isManaged: boolean): Promise<void>;
  /** It has gone before it was seen. */
  forget(): void;
}

const CREATIONS = 0x00080000; // and other news of the windows on the screen
/** The rest of a window's number tells which program made it. */
const NUMBER_BITS = 0x1fffff;
const WITHIN_MS = 5000;
/** Who asks for the window. */
const BY_USER = 2;

/**
 * The browser shows a window before it has a page, with a frame and as large as it likes. So this takes the
 * next one away as soon as it is made, into a window that is never shown. `sibling` is another window of the
 * browser. Null where windows can't be caught.
 */
export async function catchNextWindow(
  sibling: number,
): Promise<{ caught: Promise<CaughtWindow | null> } | null> {
  if (!hasXDisplay()) return null;
  const display = await openXDisplay();
  const { request, root } = display;
  const shelter = display.newId();
  await request('CreateWindow', shelter, root, 0, 0, 1, 1, 0, 0, 0, 0, {});
  const caught = new Promise<number | null>((resolve) => {
    display.onEvent(({ name, wid, x }) => {
      const isSibling = (wid | NUMBER_BITS) === (sibling | NUMBER_BITS);
      // The browser's windows for its own use lie far out.
      if (name === 'CreateNotify' && isSibling && x >= 0) resolve(wid);
    });
    setTimeout(() => resolve(null), WITHIN_MS).unref();
  });
  await request('ChangeWindowAttributes', root, { eventMask: CREATIONS });
  return { caught: caught.then(shelterWindow) };

  async function shelterWindow(id: number | null): Promise<CaughtWindow | null> {
    if (id !== null) await request('ReparentWindow', id, shelter, 0, 0).catch(() => {});
    await request('ChangeWindowAttributes', root, { eventMask: 0 }).catch(() => {});
    if (id === null) {
      display.close();
      return null;
    }
    return {
      id,
      async release(isManaged) {
        const place = await request<{ xPos: number; yPos: number }>('GetGeometry', id);
        if (!isManaged) await request('ChangeWindowAttributes', id, { overrideRedirect: 1 });
        await request('ReparentWindow', id, root, place.xPos, place.yPos);
        if (isManaged) {
          // Some window managers leave a new window behind the one in which the user works.
          const activate = await display.atom('_NET_ACTIVE_WINDOW');
          await request('SendClientMessage', root, id, activate, 32, [BY_USER]);
        } else {
          await request('RaiseWindow', id);
        }
        display.close();
      },
      forget: display.close,
    };
  }
}
