import { z } from 'zod';
import type { EditionId } from './editions';

/**
 * What the newest package is: the file `latest-linux-<architecture>.json` beside it, which `scripts/feed.mjs`
 * writes and the update client reads. Each edition has a feed of its own.
 */
export const UpdateFeed = z.object({
  /** That of `package.json`: three numbers. */
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  releaseDate: z.string().optional(),
  notes: z.string().optional(),
  /** The package's plain name; it lies beside the feed. */
  file: z.string().regex(/^\w[\w.+~-]*\.deb$/),
  size: z.int().positive(),
  /** In hexadecimal digits. */
  sha512: z.string().regex(/^[0-9a-f]{128}$/),
  /** The maker's Ed25519 signature of `signedText` in Base64; empty in a feed that nobody signed. */
  signature: z.string(),
});
export type UpdateFeed = z.infer<typeof UpdateFeed>;

export type SignedFacts = Pick<UpdateFeed, 'version' | 'file' | 'size' | 'sha512'>;

/** All that the client relies on, so that neither another edition's package nor an older one can take a new one's place. */
export function signedText(edition: EditionId, { version, file, size, sha512 }: SignedFacts) {
  return JSON.stringify(['orbelo update', edition, version, file, size, sha512]);
}

/** The architecture is named as Debian does: `amd64`, `arm64`. */
export function feedFileName(architecture: string): string {
  return `latest-linux-${architecture}.json`;
}
