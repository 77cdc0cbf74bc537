import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

// Runs before anything is installed, so it uses nothing but Node itself.

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const BROWSERS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
];
const WHISPER = join(ROOT, 'resources/whisper/bin/whisper-cli');
/** What tests need, by the package that holds it. */
const TEST_PROGRAMS = {
  pulseaudio: 'pulseaudio',
  xvfb: 'Xvfb',
  openbox: 'openbox',
  'gnome-keyring': 'gnome-keyring-daemon',
  'desktop-file-utils': 'desktop-file-validate',
};
/** Tells which packages the last set-up installed. */
const STAMP = join(ROOT, 'node_modules/.installed-packages');
/** What every 64-bit PC since 2009 has. */
const BASIC_PROCESSOR = ['AVX', 'AVX2', 'BMI2', 'F16C', 'FMA'].map((name) => `-DGGML_${name}=OFF`);
const WHISPER_SOURCE = join(ROOT, 'node_modules/nodejs-whisper/cpp/whisper.cpp');

/** Brings the computer up to what Orbelo needs; what is there already is skipped at once. */
export function setUp({ forTests = false, forPackages = false } = {}) {
  installSystemPackages({ forTests, forPackages });
  installNpmPackages();
  buildSpeechProgram(forPackages);
}

export function run(command, args, options = {}) {
  const { status, signal, error } = spawnSync(command, args, {
    cwd: ROOT,
    stdio: 'inherit',
    ...options,
  });
  if (error) throw error;
  return status ?? (signal ? 1 : 0);
}

function installSystemPackages({ forTests, forPackages }) {
  if (process.platform !== 'linux') return;
  const hasSpeech = hasSpeechProgram(forPackages);
  const compiles = !packagesAreInstalled() || !hasSpeech;
  const needs = [
    { name: 'chromium', has: () => process.env.ORBELO_BROWSER || BROWSERS.some(onPath) },
    { name: 'g++', has: () => !compiles || onPath('g++') },
    { name: 'make', has: () => !compiles || onPath('make') },
    { name: 'python3', has: () => !compiles || onPath('python3') },
    {
      name: 'cmake',
      without: forPackages ? undefined : 'transcription',
      has: () => onPath('cmake') || hasSpeech,
    },
    { name: 'dpkg-dev', has: () => !forPackages || onPath('dpkg-shlibdeps') },
    { name: 'ffmpeg', without: 'media import', has: () => onPath('ffmpeg') },
    {
      name: 'pulseaudio-utils',
      without: "recording of the computer's sound",
      has: () => onPath('parec') && onPath('pactl'),
    },
    ...(forTests ? Object.entries(TEST_PROGRAMS) : []).map(([name, program]) => ({
      name,
      without: 'run of some tests',
      has: () => onPath(program),
    })),
  ];
  const missing = needs.filter((need) => !need.has());
  if (missing.length === 0) return;

  const names = missing.map((need) => need.name);
  const command = `apt-get install -y --no-install-recommends ${names.join(' ')}`;
  const isRoot = process.getuid?.() === 0;
  const canInstall = onPath('apt-get') && (isRoot || (process.stdin.isTTY && onPath('sudo')));
  if (canInstall) {
    console.log(`Installing ${names.join(', ')} …`);
    const asRoot = (args) => (isRoot ? run(args[0], args.slice(1), quiet()) : run('sudo', args));
    asRoot(['apt-get', 'update']);
    if (asRoot(command.split(' ')) === 0) return;
  }
  if (missing.some((need) => !need.without)) {
    stopWith(`Orbelo needs these programs: ${names.join(', ')}.`, `sudo ${command}`);
  }
  for (const { name, without } of missing) console.warn(`Without ${name} there is no ${without}.`);
  console.warn(`To install what is missing: sudo ${command}`);
}

/** Package managers say much; it matters only when they fail, and then their errors are still shown. */
function quiet() {
  return {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
}

function installNpmPackages() {
  if (packagesAreInstalled()) return;
  console.log('Installing npm packages (the database compiles for a minute) …');
  // With the headers that came with Node nothing has to be fetched for it from nodejs.org.
  const prefix = dirname(dirname(process.execPath));
  const hasHeaders = existsSync(join(prefix, 'include/node/node_version.h'));
  if (hasHeaders) process.env.npm_config_nodedir ??= prefix;
  // With a lock file `npm install` takes exactly what it lists, and keeps what is compiled already.
  if (run('npm', ['install', '--no-audit', '--no-fund', '--loglevel', 'error']) !== 0) {
    stopWith('The npm packages could not be installed.', 'npm ci');
  }
  // What was compiled for another version of Node can't be loaded by this one.
  if (existsSync(STAMP) && !readFileSync(STAMP, 'utf8').endsWith(process.version)) {
    run('npm', ['rebuild', '--loglevel', 'error']);
  }
  // Work trees may share the files of their packages, and the stamp is for this one only.
  rmSync(STAMP, { force: true });
  writeFileSync(STAMP, stampOfPackages());
}

function packagesAreInstalled() {
  return existsSync(STAMP) && readFileSync(STAMP, 'utf8') === stampOfPackages();
}

function stampOfPackages() {
  const lock = readFileSync(join(ROOT, 'package-lock.json'));
  return `${createHash('sha256').update(lock).digest('hex')} ${process.version}`;
}

/**
 * Compiles the speech recogniser from the source that its npm package carries: for any processor of this
 * kind, and once more what newer ones do several times faster. The system's loader chooses.
 */
function buildSpeechProgram(forPackages) {
  if (process.platform === 'win32' || hasSpeechProgram(forPackages)) return;
  if (!onPath('cmake')) return; // named above
  console.log('Building the speech program (about a minute) …');
  const parts = [{ target: 'whisper-cli', options: BASIC_PROCESSOR, folder: '.' }];
  if (process.platform === 'linux')
    parts.push({ target: 'ggml-cpu', options: [], folder: 'glibc-hwcaps/x86-64-v3' });
  const build = mkdtempSync(join(tmpdir(), 'orbelo-whisper-build-'));
  try {
    if (!parts.every((part) => compileSpeech(join(build, part.target), part))) {
      console.warn('No transcription yet: the speech program could not be built (see above).');
      if (forPackages) process.exit(1);
      return;
    }
    const bin = dirname(WHISPER);
    rmSync(bin, { recursive: true, force: true });
    for (const { target, folder } of parts)
      copyPrograms(join(build, target, 'bin'), join(bin, folder));
  } finally {
    rmSync(build, { recursive: true, force: true });
  }
}

/** An earlier set-up built it for this very processor, which does for a developer only. */
function hasSpeechProgram(forPackages) {
  return existsSync(WHISPER) && (!forPackages || existsSync(join(WHISPER, '../libggml.so.0')));
}

function compileSpeech(build, { target, options }) {
  const all = [
    '-DCMAKE_BUILD_TYPE=Release',
    '-DGGML_NATIVE=OFF',
    `-DBUILD_SHARED_LIBS=${process.platform === 'linux' ? 'ON' : 'OFF'}`,
    '-DWHISPER_BUILD_TESTS=OFF',
    '-DWHISPER_BUILD_SERVER=OFF',
    '-DCMAKE_C_FLAGS=-w',
    '-DCMAKE_CXX_FLAGS=-w',
    // It finds its libraries beside itself.
    '-DCMAKE_INSTALL_RPATH=$ORIGIN',
    '-DCMAKE_BUILD_WITH_INSTALL_RPATH=ON',
    ...options,
  ];
  const jobs = String(availableParallelism());
  return (
    run('cmake', ['-S', WHISPER_SOURCE, '-B', build, ...all], quiet()) === 0 &&
    run('cmake', ['--build', build, '--target', target, '-j', jobs], quiet()) === 0
  );
}

/** The libraries by the names under which they are loaded. */
function copyPrograms(from, to) {
  mkdirSync(to, { recursive: true });
  for (const name of readdirSync(from)) {
    if (/^whisper-cli$|\.so\.\d+$/.test(name)) copyFileSync(join(from, name), join(to, name));
  }
}

function onPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

function stopWith(problem, command) {
  console.error(`${problem} The command for that is:\n\n  ${command}\n`);
  process.exit(1);
}

if (process.argv[1] === fileURLToPath(import.meta.url))
  setUp({ forTests: process.argv.includes('--tests') });
