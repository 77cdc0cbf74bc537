import type { Privacy } from '../index';

/**
 * Only macOS keeps such permissions, and it asks for them in the browser's name: the browser shows
 * the questions itself and tells the layer nothing.
 */
export const privacy: Privacy = {
  mediaAccess: () => 'unsupported',
  requestMicrophone: async () => false,
  accessibility: () => 'unsupported',
  openSettings: async () => {},
};
