import { defineConfig } from 'vite';
import { buildConstants } from './scripts/buildConstants.ts';

/** What the bridge checks replies with: a script of its own, so that no window waits for it to be shown. */
export default defineConfig({
  define: buildConstants(),
  build: {
    outDir: 'dist/bridge',
    emptyOutDir: false,
    target: 'chrome130',
    lib: { entry: 'bridge/schemas.ts', formats: ['es'], fileName: () => 'schemas.js' },
    rollupOptions: { output: { codeSplitting: false } },
  },
});
