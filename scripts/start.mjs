import { buildIfChanged } from './build.mjs';
import { run, setUp } from './setup.mjs';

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
process.exit(run(process.execPath, ['dist/main/index.js', ...process.argv.slice(2)], { env }));
