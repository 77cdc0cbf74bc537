import { buildIfChanged } from './build.mjs';
import { setUp } from './setup.mjs';

// `npm run bench` prints the whole table; `npm run bench -- store` only the rows of bench/store.ts.
setUp({ forTests: true });
buildIfChanged();

const { createServer } = await import('vite');
const server = await createServer({
  configFile: 'vite.main.config.ts',
  appType: 'custom',
  server: { middlewareMode: true, watch: null, ws: false },
  optimizeDeps: { noDiscovery: true },
});
const { runBenchmarks } = await server.ssrLoadModule('/bench/run.ts');
await runBenchmarks(process.argv.slice(2));
await server.close();
process.exit();
