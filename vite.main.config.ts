import { defineConfig } from 'vite';
import { buildConstants } from './scripts/buildConstants.ts';

/** The main process and the AI worker, with npm packages left where they are installed. */
export default defineConfig({
  define: buildConstants(),
  build: {
    ssr: true,
    outDir: 'dist/main',
    emptyOutDir: true,
    target: 'node20',
    sourcemap: true,
    rollupOptions: {
      input: {
        index: 'main/index.ts',
        'worker-ai': 'main/worker-ai/index.ts',
        'video-helper': 'main/recording/capture/videoHelperProcess.ts',
        'search-index': 'main/search/thread/index.ts',
        'study-material': 'main/study/material/thread/index.ts',
      },
      output: { entryFileNames: '[name].js' },
    },
  },
});
