import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { buildConstants } from './scripts/buildConstants.ts';

/** The one page that every window loads. */
export default defineConfig({
  root: 'renderer',
  base: './',
  plugins: [react()],
  define: buildConstants(),
  build: {
    outDir: '../dist/renderer',
    emptyOutDir: true,
    target: 'chrome130',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
  },
});
