import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { run } from './setup.mjs';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const SOURCES = [
  'shared',
  'platform',
  'main',
  'bridge',
  'renderer',
  'scripts',
  'package-lock.json',
];

/** Builds into `dist/` unless nothing has changed since the last build, nor the edition asked for. */
export function buildIfChanged() {
  const edition = process.env.ORBELO_EDITION ?? 'orbelo';
  if (builtEdition() === edition && newest('dist/bridge') > Math.max(...SOURCES.map(newest)))
    return;
  // Vite lists every file it wrote; only its errors matter here.
  const stdio = ['ignore', 'ignore', 'inherit'];
  if (run('npm', ['run', '--silent', 'build'], { stdio }) !== 0) process.exit(1);
}

function builtEdition() {
  const path = join(ROOT, 'dist/bridge/edition');
  return existsSync(path) ? readFileSync(path, 'utf8') : null;
}

function newest(path) {
  const stats = statSync(join(ROOT, path), { throwIfNoEntry: false });
  if (!stats) return 0;
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(
    stats.mtimeMs,
    ...readdirSync(join(ROOT, path)).map((name) => newest(join(path, name))),
  );
}
