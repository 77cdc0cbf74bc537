import { type Bounds, platform } from '../../platform';
import type { ChannelRequest } from '../../shared/contracts';
import { messageOf } from '../../shared/messageOf';
import { emitEvent } from '../core/ipc';
import { findMainWindow } from '../core/mainWindow';
import { closeRegionOverlay, getRegionSelectionBounds, openRegionOverlay } from './sideWindows';

const DEFAULT_SHORTCUT = 'CommandOrControl+Shift+R';

let registered: string | null = null;
let lastChange: Promise<unknown> = Promise.resolve();

/**
 * Opens the region overlay from whatever program the user works in. An empty text stands for no
 * shortcut. Answers the one that works now.
 */
export function applyGlobalRecordShortcut(accelerator = DEFAULT_SHORTCUT): Promise<string | null> {
  const change = lastChange.then(() => registerShortcut(accelerator.trim()));
  lastChange = change;
  return change;
}

/** Never rejects. */
async function registerShortcut(wanted: string): Promise<string | null> {
  if (registered === wanted) return registered;
  releaseShortcut();
  if (!wanted) return null;
  try {
    if (await platform.shortcuts.register(wanted, openRegionOverlay)) registered = wanted;
    else console.error(`[globalRecord] failed to register '${wanted}' (already in use?)`);
  } catch (error) {
    console.error(`[globalRecord] invalid accelerator '${wanted}': ${messageOf(error)}`);
  }
  return registered;
}

function releaseShortcut(): void {
  if (registered) platform.shortcuts.unregister(registered);
  registered = null;
}

platform.app.on('will-quit', releaseShortcut);

/** The main window starts the recording: it owns the microphone. */
export async function recordRegion({
  sourceId,
  crop,
}: ChannelRequest<'quickRecord:regionSelected'>): Promise<void> {
  const captureBounds = getRegionSelectionBounds(crop); // forgotten with the overlay
  closeRegionOverlay();
  const place = await findMainWindow()?.bounds();
  // Over the chosen region it would be all that is recorded.
  const isInTheWay = captureBounds && place && overlap(captureBounds, place);
  if (!isInTheWay) findMainWindow()?.show();
  emitEvent('quickRecord:start', {
    sourceId,
    ...(crop && { crop }),
    ...(captureBounds && { captureBounds }),
  });
}

function overlap(a: Bounds, b: Bounds): boolean {
  const isBeside = a.x + a.width <= b.x || b.x + b.width <= a.x;
  const isAbove = a.y + a.height <= b.y || b.y + b.height <= a.y;
  return !isBeside && !isAbove;
}
