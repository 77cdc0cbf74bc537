import { defineConfig } from 'vitest/config';
import { buildConstants } from './scripts/buildConstants.ts';

/** They record in real time and compare moments: other tests beside them would cost them sound and pictures. */
const LIVE = 'test/{recording,recordingScreen,quickRecord,transcription,videoLecture}.test.ts';

const windows = {
  testTimeout: 120_000,
  hookTimeout: 60_000,
  expect: { poll: { timeout: 20_000 } },
  fileParallelism: true,
};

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
          ...windows,
          name: 'windows',
          include: ['test/**/*.test.ts'],
          exclude: [LIVE],
          maxWorkers: 4,
          // Windows run after the modules: projects with limits of their own can't share a turn.
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          ...windows,
          name: 'live',
          include: [LIVE],
          maxWorkers: 2,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
