/**
 * What is fixed when the program is built. An address that nobody runs a service at is a reserved
 * `.invalid` host, and counts as unreachable.
 */
declare const __ORBELO_EDITION__: string;
declare const __ORBELO_VERSION__: string;
declare const __ORBELO_BUILD_DATE__: string;
declare const __ORBELO_UPDATE_PUBLIC_KEY__: string;

export const BUILD = {
  edition: __ORBELO_EDITION__,
  version: __ORBELO_VERSION__,
  buildDate: __ORBELO_BUILD_DATE__,
  website: 'https://www.orbelo.invalid',
  services: {
    ai: 'https://ai.orbelo.invalid',
    account: 'https://account.orbelo.invalid',
    media: 'https://media.orbelo.invalid',
    share: 'https://share.orbelo.invalid',
    social: 'https://social.orbelo.invalid',
    sync: 'https://sync.orbelo.invalid',
    updateFeed: 'https://updates.orbelo.invalid',
  },
  /** Speech-model files are taken from here: where the speech program's own documentation has them. */
  modelHub: 'https://huggingface.co',
  /** Releases of the local model server lie here. */
  codeHost: 'https://github.com',
  /** Captions of lectures come from here. */
  videoSite: 'https://www.youtube.com',
  /** Where a lecture's link may lead: the video site, its short links, and the player that other pages embed. */
  videoHosts: { site: 'youtube.com', short: 'youtu.be', embed: 'youtube-nocookie.com' },
  /** The maker's public key (PEM) that update downloads are checked with; empty refuses every update. */
  updatePublicKey: __ORBELO_UPDATE_PUBLIC_KEY__,
} as const;

/** Who makes the program, as the About box and the settings show it. */
export const BRAND = {
  company: 'Orbelo',
  email: 'hello@orbelo.invalid',
  website: BUILD.website,
  copyright: `© ${BUILD.buildDate.slice(0, 4)} Orbelo`,
} as const;

/** True for an address that stands for a service nobody runs. */
export function isUnreachableAddress(url: string): boolean {
  try {
    return new URL(url).hostname.endsWith('.invalid');
  } catch {
    return true;
  }
}
