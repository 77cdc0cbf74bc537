import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { buildConstants } from './scripts/buildConstants.ts';

/** The one page that every window loads. */
export default defineConfig({
  root: 'renderer',
  base: './',
  plugins: [react()],
  define: buildConstants(),
  // A class goes by `.two-words` in the style sheet and by `styles.twoWords` in the component.
  css: { modules: { localsConvention: 'camelCaseOnly' } },
  build: {
    outDir: '../dist/renderer',
    emptyOutDir: true,
    target: 'chrome130',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      output: {
        codeSplitting: {
          // The first picture, then what every page of the main window stands on: a file each, not a
          // dozen to ask for one by one.
          groups: [
            { name: 'start', tags: ['$initial'], priority: 1 },
            { name: 'shell', test: /renderer[\\/]shell[\\/]Shell\.tsx$/ },
          ],
        },
      },
    },
  },
});
