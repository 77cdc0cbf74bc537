import { defineConfig } from 'vitest/config';
import { buildConstants } from './scripts/buildConstants.ts';

export default defineConfig({
  define: buildConstants(),
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'modules',
          include: ['{shared,platform,main,bridge,renderer,scripts}/**/*.test.{ts,tsx}'],
          setupFiles: ['test/userDataFolder.ts'],
          // Child programs take their time on a busy computer.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'windows',
          include: ['test/**/*.test.ts'],
          testTimeout: 120_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
          fileParallelism: true,
          maxWorkers: 4,
          // Windows run after the modules: projects with limits of their own can't share a turn.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
