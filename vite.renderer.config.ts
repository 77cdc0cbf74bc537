import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { buildConstants } from './scripts/buildConstants.ts';

/** The one page that every window loads. */
export default defineConfig({
  root: 'renderer',
  base: './',
  plugins: [react(), paintAfterScript()],
  define: buildConstants(),
  build: {
    outDir: '../dist/renderer',
    emptyOutDir: true,
    target: 'chrome130',
    chunkSizeWarningLimit: 2000,
  },
});

/** Holds the first paint back until the script has run, so that no window ever shows another theme or language. */
function paintAfterScript(): Plugin {
  return {
    name: 'paint-after-script',
    transformIndexHtml: {
      order: 'post',
      handler: (html) =>
        html.replace('<script type="module"', '<script type="module" blocking="render"'),
    },
  };
}
