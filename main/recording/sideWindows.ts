import { type AppWindow, type Bounds, platform, type WindowOptions } from '../../platform';
import type { Crop } from '../../shared/contracts/recording';
import type { CaptureBounds } from '../../shared/records';

/** They stand above every other program, also above one that fills the screen. */
const FLOATING = {
  frame: false,
  alwaysOnTop: true,
  visibleOnAllWorkspaces: true,
  skipTaskbar: true,
  resizable: false,
} satisfies Partial<WindowOptions>;

const HUD_SIZE = { width: 220, height: 102 };
const HUD_MARGIN = 16;
/** As the page draws the border. */
const BORDER_WIDTH = 6;

const hud = singleWindow();
const border = singleWindow();
const overlay = singleWindow();
/** The display that the region overlay covers. */
let overlayBounds: Bounds | null = null;

/** The small window with a recording's time and buttons. */
export async function showHudWindow(): Promise<void> {
  const window = await hud.open(async () => {
    const { workArea } = await platform.screens.displayNearestPointer();
    return {
      ...FLOATING,
      ...HUD_SIZE,
      query: { hud: '1' },
      x: workArea.x + workArea.width - HUD_SIZE.width - HUD_MARGIN,
      y: workArea.y + workArea.height - HUD_SIZE.height - HUD_MARGIN,
      backgroundColor: '#0a0a0a',
      show: false,
      // Who talks or types in another program must not be interrupted.
      focusable: false,
    };
  });
  window?.show({ activate: false });
}

export const hideHudWindow = hud.close;

/**
 * Marks the recorded part of the screen. The frame stands around it, so it isn't in the pictures, and
 * where the part ends with the screen there is none.
 */
export async function showRecordingBorder(recorded: CaptureBounds): Promise<void> {
  if (recorded.width < 1 || recorded.height < 1) return;
  const bounds = {
    x: recorded.x - BORDER_WIDTH,
    y: recorded.y - BORDER_WIDTH,
    width: recorded.width + 2 * BORDER_WIDTH,
    height: recorded.height + 2 * BORDER_WIDTH,
  };
  const window = await border.open(async () => ({
    ...FLOATING,
    ...bounds,
    query: { recordingBorder: '1' },
    transparent: true,
    focusable: false,
    clickThrough: true,
    edgeWidth: BORDER_WIDTH,
    show: false,
  }));
  window?.setBounds(bounds);
  window?.show({ activate: false });
}

export const hideRecordingBorder = border.close;

/** Covers the display at the pointer, where the user chooses what to record. */
export async function openRegionOverlay(): Promise<void> {
  const window = await overlay.open(async () => {
    const { id, bounds } = await platform.screens.displayNearestPointer();
    overlayBounds = bounds;
    return {
      ...FLOATING,
      ...bounds,
      query: { overlay: '1', displayId: id },
      transparent: true,
      movable: false,
    };
  }, closeRegionOverlay);
  window?.focus();
}

export function closeRegionOverlay(): void {
  overlayBounds = null;
  overlay.close();
}

/** Where on the screen the chosen part lies; null while no overlay is open. */
export function getRegionSelectionBounds(crop?: Crop): CaptureBounds | null {
  if (!overlayBounds || !crop) return overlayBounds;
  const { x, y, width, height } = overlayBounds;
  return {
    x: Math.round(x + width * crop.x),
    y: Math.round(y + height * crop.y),
    width: Math.max(1, Math.round(width * crop.width)),
    height: Math.max(1, Math.round(height * crop.height)),
  };
}

platform.app.on('before-quit', () => {
  for (const window of [hud, border, overlay]) window.close();
});

/** A window of which there is one at most, also when it is asked for twice or closed while it opens. */
function singleWindow() {
  let current: Promise<AppWindow | null> | null = null;
  return {
    /** Null when it was closed before it could open. */
    open(
      options: () => Promise<WindowOptions>,
      onBlur: () => void = () => {},
    ): Promise<AppWindow | null> {
      if (current) return current;
      const opening = options().then((options) => {
        if (current !== opening) return null;
        const window = platform.windows.open(options);
        // One that is closed says so late, when the next may be open.
        window.on('blur', () => current === opening && onBlur());
        window.on('closed', () => {
          if (current === opening) current = null;
        });
        return window;
      });
      current = opening;
      opening.catch(() => {
        if (current === opening) current = null; // the next try may do
      });
      return opening;
    },
    close(): void {
      const closing = current;
      current = null;
      closing?.then(
        (window) => window?.close(),
        () => {},
      );
    },
  };
}
