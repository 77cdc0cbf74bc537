import { defineConfig } from 'vite';
import { buildConstants, noteEdition } from './scripts/buildConstants.ts';

/** The script that stands in every window before its page: one classic file without imports. */
export default defineConfig({
  define: buildConstants(),
  plugins: [noteEdition],
  build: {
    outDir: 'dist/bridge',
    emptyOutDir: false,
    target: 'chrome130',
    lib: {
      entry: 'bridge/index.ts',
      formats: ['iife'],
      name: 'orbeloBridge',
      fileName: () => 'bridge.js',
    },
  },
});
