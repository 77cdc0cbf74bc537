import type { WindowOptions } from '../index';
import { hasXDisplay, openXDisplay, type XDisplay } from './x11Display';

export type WindowHints = Pick<
  WindowOptions,
  'alwaysOnTop' | 'frame' | 'skipTaskbar' | 'visibleOnAllWorkspaces' | 'clickThrough' | 'edgeWidth'
>;

const STATE_ADD = 1;
const EVERY_WORKSPACE = 0xffffffff;

// Of the extension for windows that aren't rectangles.
const SET = 0;
const BOUNDING = 0;
const INPUT = 2;

/**
 * Asks the window manager for what the browser has no option for. `xWindow` is the number in the
 * window's capture source id. Elsewhere than under X11 nothing happens.
 */
export async function applyWindowHints(xWindow: number, hints: WindowHints): Promise<void> {
  await withDisplay(async (display) => {
    if (hints.frame === false) await removeFrame(display, xWindow);
    const states = [
      hints.alwaysOnTop && '_NET_WM_STATE_ABOVE',
      hints.skipTaskbar && '_NET_WM_STATE_SKIP_TASKBAR',
      hints.skipTaskbar && '_NET_WM_STATE_SKIP_PAGER',
      hints.visibleOnAllWorkspaces && '_NET_WM_STATE_STICKY',
    ].filter((state) => state !== undefined && state !== false);
    for (const state of states)
      await tellWindowManager(display, xWindow, '_NET_WM_STATE', [
        STATE_ADD,
        await display.atom(state),
        0,
        1,
      ]);
    if (hints.visibleOnAllWorkspaces)
      await tellWindowManager(display, xWindow, '_NET_WM_DESKTOP', [EVERY_WORKSPACE, 1]);
  });
}

/**
 * Cuts the inside out of the window, or lets the pointer through all of it. To be called again after a
 * change of size: the shape doesn't grow with the window.
 */
export async function shapeWindow(
  xWindow: number,
  { edgeWidth: edge, clickThrough }: WindowHints,
): Promise<void> {
  await withDisplay(async (display) => {
    const shape = await display.extension('shape');
    if (edge) {
      const { width, height } = await display.request<{ width: number; height: number }>(
        'GetGeometry',
        xWindow,
      );
      shape.Rectangles!(SET, BOUNDING, xWindow, 0, 0, [
        [0, 0, width, edge],
        [0, height - edge, width, edge],
        [0, 0, edge, height],
        [width - edge, 0, edge, height],
      ]);
    }
    if (clickThrough) shape.Rectangles!(SET, INPUT, xWindow, 0, 0, []);
  });
}

async function removeFrame(display: XDisplay, xWindow: number): Promise<void> {
  const hints = await display.atom('_MOTIF_WM_HINTS');
  // flags "decorations given", functions, decorations none, input mode, status
  await display.request('ChangeProperty', 0, xWindow, hints, hints, 32, [2, 0, 0, 0, 0]);
}

async function tellWindowManager(
  display: XDisplay,
  xWindow: number,
  message: string,
  data: number[],
): Promise<void> {
  await display.request(
    'SendClientMessage',
    display.root,
    xWindow,
    await display.atom(message),
    32,
    data,
  );
}

async function withDisplay<T>(use: (display: XDisplay) => Promise<T>): Promise<T | null> {
  if (!hasXDisplay()) return null;
  const display = await openXDisplay();
  try {
    return await use(display);
  } finally {
    await display.request('GetInputFocus').catch(() => {}); // what was sent has been done
    display.close();
  }
}
