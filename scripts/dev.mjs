import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { build, createServer } from 'vite';

// The page comes from Vite and follows each change at once. A change to the main process or to the
// script before the page builds that part and starts the program again.

const PORT = Number(process.env.PORT ?? 5173);

const pages = await createServer({
  configFile: 'vite.renderer.config.ts',
  plugins: [{ name: 'allow-live-reload', transformIndexHtml: allowInlineScripts }],
  // The page itself keeps the address at which its storage lies, so it has to be told where Vite is.
  server: {
    host: '127.0.0.1',
    port: PORT,
    strictPort: true,
    hmr: { protocol: 'ws', host: '127.0.0.1', clientPort: PORT },
  },
});
await pages.listen();

let program = null;
let isStarting = false;
await Promise.all(
  ['vite.main.config.ts', 'vite.schemas.config.ts', 'vite.bridge.config.ts'].map(buildAndWatch),
);
await start();

/** Vite puts a script of its own into the page, which the page's policy would refuse. */
function allowInlineScripts(html) {
  return html.replace("script-src 'self'", "script-src 'self' 'unsafe-inline'");
}

/** Settles when the first build is there. */
async function buildAndWatch(configFile) {
  const watcher = await build({ configFile, logLevel: 'warn', build: { watch: {} } });
  await new Promise((resolve) => {
    watcher.on('event', (event) => {
      if (event.code === 'ERROR') console.error(event.error.message);
      if (event.code !== 'END') return;
      if (program) void start();
      resolve();
    });
  });
}

async function start() {
  if (isStarting) return;
  isStarting = true;
  if (program) {
    program.removeAllListeners('exit');
    program.kill();
    await once(program, 'exit');
  }
  program = spawn(process.execPath, ['dist/main/index.js', ...process.argv.slice(2)], {
    stdio: 'inherit',
    env: {
      ...process.env,
      ORBELO_DEV_SERVER: `http://127.0.0.1:${PORT}`,
      // Pages may not speak with this computer's own servers otherwise.
      ORBELO_BROWSER_ARGS: `--disable-features=LocalNetworkAccessChecks ${process.env.ORBELO_BROWSER_ARGS ?? ''}`,
    },
  });
  program.on('exit', (code) => process.exit(code ?? 0));
  isStarting = false;
}
