import { BUILD } from './build';

// Needed before the first window is started, so nothing that takes long to load is used here.

export const EDITIONS = ['orbelo', 'legal'] as const;
export type EditionId = (typeof EDITIONS)[number];

/** The cloud features, which only the main edition has. */
export interface EditionCapabilities {
  cloudAi: boolean;
  contentSync: boolean;
  mediaUpload: boolean;
  emailSummaryToSelf: boolean;
  shareLinks: boolean;
  social: boolean;
}

export function can(capability: keyof EditionCapabilities): boolean {
  return currentCapabilities()[capability];
}

export function currentCapabilities(): EditionCapabilities {
  return capabilitiesFor(currentEdition());
}

/** A build whose edition isn't known runs as the edition that may do less. */
export function currentEdition(): EditionId {
  return EDITIONS.find((edition) => edition === BUILD.edition) ?? 'legal';
}

export function capabilitiesFor(edition: string): EditionCapabilities {
  const hasCloud = edition === 'orbelo';
  return {
    cloudAi: hasCloud,
    contentSync: hasCloud,
    mediaUpload: hasCloud,
    emailSummaryToSelf: hasCloud,
    shareLinks: hasCloud,
    social: hasCloud,
  };
}

export function editionLabel(edition: string): string {
  return edition === 'legal' ? 'Orbelo Legal' : 'Orbelo';
}
