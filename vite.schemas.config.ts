import { defineConfig } from 'vite';
import bridge from './vite.bridge.config.ts';

/** What the bridge checks replies with: a script of its own, so that no window waits for it to be shown. */
export default defineConfig({
  ...bridge,
  build: {
    ...bridge.build,
    lib: { entry: 'bridge/schemas.ts', formats: ['es'], fileName: () => 'schemas.js' },
    rollupOptions: { output: { codeSplitting: false } },
  },
});
