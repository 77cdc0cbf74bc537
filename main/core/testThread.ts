import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'vite';
import { vi } from 'vitest';
import { platform } from '../../platform';
import { buildConstants } from '../../scripts/buildConstants';

/** For tests: builds a thread from its sources, so that no old build is tested. */
export async function buildThread(source: string, script: string): Promise<void> {
  const appPath = platform.app.appPath();
  const folder = join(platform.app.userDataPath(), 'app');
  await build({
    configFile: false,
    logLevel: 'error',
    define: buildConstants(),
    build: {
      ssr: true,
      outDir: join(folder, 'dist', 'main'),
      target: 'node20',
      rollupOptions: {
        input: join(appPath, source),
        output: { entryFileNames: script },
      },
    },
  });
  await writeFile(join(folder, 'package.json'), '{"type": "module"}');
  await symlink(join(appPath, 'node_modules'), join(folder, 'node_modules'), 'junction');
  vi.spyOn(platform.app, 'appPath').mockReturnValue(folder);
}
