import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { buildIfChanged } from './build.mjs';
import { setUp } from './setup.mjs';

const starter = process.ppid;
setUp();
buildIfChanged();

const env = { ...process.env };
const hasScreen = process.platform !== 'linux' || env.DISPLAY || env.WAYLAND_DISPLAY;
if (!hasScreen && !env.ORBELO_HEADLESS) {
  env.ORBELO_HEADLESS = '1';
  console.log('There is no screen here, so Orbelo runs without a window.');
  if (!env.ORBELO_DEBUG_PORT) {
    console.log('With ORBELO_DEBUG_PORT=9222 another Chromium shows its page at chrome://inspect.');
  }
}
const program = spawn(process.execPath, ['dist/main/index.js', ...process.argv.slice(2)], {
  cwd: fileURLToPath(new URL('..', import.meta.url)),
  stdio: 'inherit',
  env,
});
program.on('exit', (code) => process.exit(code ?? 1));
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => program.kill());
// Whoever ends npm ends only npm.
setInterval(() => process.ppid !== starter && program.kill(), 500);
