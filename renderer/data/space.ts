import { SPACES } from '../../shared/choices';
import type { ProductMode, Space } from '../../shared/session';
import { readStored, writeStored } from './storage';

const SPACE_KEY = 'orbelo.space';

export const SPACE_ORDER: readonly Space[] = SPACES;

/** The space that the main window shows; new sessions and folders belong to it. */
export function readActiveSpace(): Space {
  return SPACE_ORDER.find((space) => space === readStored(SPACE_KEY)) ?? 'business';
}

export function writeActiveSpace(space: Space): void {
  writeStored(SPACE_KEY, space);
}

export function nextSpace(space: Space): Space {
  const index = SPACE_ORDER.indexOf(space);
  return SPACE_ORDER[(index + 1) % SPACE_ORDER.length] ?? space;
}

/** The space that the user's product mode holds the window in; null when they use them all. */
export function lockedSpace(productMode: ProductMode | undefined): Space | null {
  return productMode && productMode !== 'both' ? productMode : null;
}
