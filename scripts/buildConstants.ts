import { readFileSync } from 'node:fs';

/** Values fixed when the program is built; `shared/build.ts` reads them. */
export function buildConstants(): Record<string, string> {
  const { version } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'));
  return {
    __ORBELO_EDITION__: JSON.stringify(process.env.ORBELO_EDITION ?? 'orbelo'),
    __ORBELO_VERSION__: JSON.stringify(version),
    __ORBELO_BUILD_DATE__: JSON.stringify(new Date().toISOString()),
  };
}
