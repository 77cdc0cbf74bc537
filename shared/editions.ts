import { z } from 'zod';
import { BUILD } from './build';

export const EditionId = z.enum(['orbelo', 'legal']);
export type EditionId = z.infer<typeof EditionId>;

/** The cloud features, which only the main edition has. */
export const EditionCapabilitiesSchema = z.object({
  cloudAi: z.boolean(),
  contentSync: z.boolean(),
  mediaUpload: z.boolean(),
  emailSummaryToSelf: z.boolean(),
  shareLinks: z.boolean(),
  social: z.boolean(),
});
export type EditionCapabilities = z.infer<typeof EditionCapabilitiesSchema>;

export function can(capability: keyof EditionCapabilities): boolean {
  return currentCapabilities()[capability];
}

export function currentCapabilities(): EditionCapabilities {
  return capabilitiesFor(currentEdition());
}

/** A build whose edition isn't known runs as the edition that may do less. */
export function currentEdition(): EditionId {
  const edition = EditionId.safeParse(BUILD.edition);
  return edition.success ? edition.data : 'legal';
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
