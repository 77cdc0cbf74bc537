import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'vite';
import { vi } from 'vitest';
import { platform } from '../../platform';
import { userDataFile } from '../store/foundations';

/** For tests: builds the index's thread from its sources, so that no old build is tested. */
export async function buildIndexThread(): Promise<void> {
  const appPath = platform.app.appPath();
  const folder = userDataFile('app');
  await build({
    configFile: false,
    logLevel: 'error',
    build: {
      ssr: true,
      outDir: join(folder, 'dist', 'main'),
      target: 'node20',
      rollupOptions: {
        input: join(appPath, 'main/search/thread/index.ts'),
        output: { entryFileNames: 'search-index.js' },
      },
    },
  });
  await writeFile(join(folder, 'package.json'), '{"type": "module"}');
  await symlink(join(appPath, 'node_modules'), join(folder, 'node_modules'), 'junction');
  vi.spyOn(platform.app, 'appPath').mockReturnValue(folder);
}
