import { readFileSync } from 'node:fs';
import type { Plugin } from 'vite';

const EDITION = process.env.ORBELO_EDITION ?? 'orbelo';

/** Values fixed when the program is built; `shared/build.ts` reads them. */
export function buildConstants(): Record<string, string> {
  const { version } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));
  const { SOURCE_DATE_EPOCH: seconds } = process.env; // of builds that must come out the same again
  const buildDate = seconds ? new Date(Number(seconds) * 1000) : new Date();
  const keyFile = process.env.ORBELO_UPDATE_PUBLIC_KEY_FILE;
  return {
    __ORBELO_EDITION__: JSON.stringify(EDITION),
    __ORBELO_VERSION__: JSON.stringify(version),
    __ORBELO_BUILD_DATE__: JSON.stringify(buildDate.toISOString()),
    __ORBELO_UPDATE_PUBLIC_KEY__: JSON.stringify(keyFile ? readFileSync(keyFile, 'utf8') : ''),
  };
}

/** Leaves the edition's name beside what was built, so that a start knows whether it is the one it wants. */
export const noteEdition: Plugin = {
  name: 'note-edition',
  generateBundle() {
    this.emitFile({ type: 'asset', fileName: 'edition', source: EDITION });
  },
};
