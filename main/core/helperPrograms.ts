import { type ChildProcess, type ChildProcessByStdio, spawn } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import { platform } from '../../platform';

export type HelperName = 'whisper-cli' | 'whisperkit-cli' | 'audiocap' | 'afconvert' | 'visionocr';

export interface HelperOptions {
  onStdoutLine?: (line: string) => void;
  onStderrLine?: (line: string) => void;
  signal?: AbortSignal;
  timeoutMs?: number;
}

export interface HelperResult {
  code: number | null;
  signal: NodeJS.Signals | null;
  stderr: string;
}

const SETTING: Record<HelperName, string> = {
  'whisper-cli': 'ORBELO_WHISPER_CLI',
  'whisperkit-cli': 'ORBELO_WHISPERKIT_CLI',
  audiocap: 'ORBELO_AUDIOCAP',
  afconvert: 'ORBELO_AFCONVERT',
  visionocr: 'ORBELO_VISIONOCR',
};

/** What the Linux scripts run in their turn. */
const BEHIND_SCRIPT: Partial<Record<HelperName, string>> = {
  audiocap: 'parec',
  afconvert: 'ffmpeg',
};

const STDERR_KEPT = 1 << 20;
const KILL_AFTER_MS = 3000;

const running = new Set<ChildProcessByStdio<Writable | null, Readable, Readable>>();
// A recogniser or a sound capture must not outlive the program.
process.on('exit', () => {
  for (const child of running) child.kill();
});

/** Runs a helper program to its end; fails only when it can't be started. */
export function runHelper(
  name: HelperName,
  args: string[],
  options: HelperOptions = {},
): Promise<HelperResult> {
  const { onStdoutLine, onStderrLine, signal, timeoutMs } = options;
  return new Promise((resolve, reject) => {
    const child = startHelper(name, args, 'ignore');
    if (onStdoutLine) createInterface({ input: child.stdout }).on('line', onStdoutLine);
    else child.stdout.resume();
    if (onStderrLine) createInterface({ input: child.stderr }).on('line', onStderrLine);
    const stderr = keepLast(child.stderr, STDERR_KEPT);

    const stop = () => void endHelper(child);
    const timer = timeoutMs ? setTimeout(stop, timeoutMs) : undefined;
    if (signal?.aborted) stop();
    signal?.addEventListener('abort', stop);
    const settle = () => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
    };
    child.once('error', (error) => {
      settle();
      reject(error);
    });
    child.once('close', (code, endedBy) => {
      settle();
      resolve({ code, signal: endedBy, stderr: stderr() });
    });
  });
}

/** Starts a helper that the caller reads and ends itself. Never goes through a shell. */
export function startHelper<S extends 'pipe' | 'ignore'>(
  name: HelperName,
  args: string[],
  stdin: S,
) {
  const path = helperPath(name);
  if (!path) throw new Error(`${name} is not available on this system`);
  const child = spawn(path, args, {
    stdio: [stdin, 'pipe', 'pipe'],
    env: helperEnvironment(),
    windowsHide: true,
  }) as ChildProcessByStdio<S extends 'pipe' ? Writable : null, Readable, Readable>;
  running.add(child);
  child.once('error', () => running.delete(child));
  child.once('exit', () => running.delete(child));
  return child;
}

/** Asks the program to end, and kills it when it hasn't within 3 s. */
export async function endHelper(child: ChildProcess): Promise<void> {
  child.kill();
  await endedOrKilled(child);
}

export function endedOrKilled(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null || !child.pid) return Promise.resolve();
  return new Promise((resolve) => {
    const timer = setTimeout(() => child.kill('SIGKILL'), KILL_AFTER_MS);
    child.once('exit', () => {
      clearTimeout(timer);
      resolve();
    });
  });
}

/** Where the program should be, whether or not it is there; null when this system can't have it. */
export function helperPath(name: HelperName): string | null {
  const configured = process.env[SETTING[name]];
  if (configured) return configured;
  const resource = (...parts: string[]) => join(platform.app.resourcesPath(), ...parts);
  const exe = process.platform === 'win32' ? '.exe' : '';
  switch (name) {
    case 'whisper-cli':
      return resource('whisper', 'bin', `whisper-cli${exe}`);
    case 'whisperkit-cli':
      return resource('whisperkit', 'bin', 'whisperkit-cli');
    case 'audiocap':
      if (process.platform === 'win32') return resource('windows-helper', 'audiocap.exe');
      return resource(process.platform === 'linux' ? 'linux-helper' : 'macos-helper', 'audiocap');
    case 'afconvert':
      if (process.platform === 'win32') return null;
      return process.platform === 'linux'
        ? resource('linux-helper', 'afconvert')
        : '/usr/bin/afconvert';
    case 'visionocr':
      return process.platform === 'darwin' ? resource('macos-helper', 'visionocr') : null;
  }
}

export function helperInstalled(name: HelperName): boolean {
  const path = helperPath(name);
  if (!path || !statSync(path, { throwIfNoEntry: false })?.isFile()) return false;
  const behind = BEHIND_SCRIPT[name];
  const isOwnScript = process.platform === 'linux' && !process.env[SETTING[name]];
  return !behind || !isOwnScript || findInPath(behind) !== null;
}

/** A program that the user has installed. */
export function findInPath(program: string): string | null {
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder !== '');
  return folders.map((folder) => join(folder, program)).find((path) => existsSync(path)) ?? null;
}

/** Keys and tokens of the program's own environment are nothing a helper needs to know. */
function helperEnvironment(): NodeJS.ProcessEnv {
  if (process.platform === 'win32') return process.env;
  const { PATH, HOME, TMPDIR, USER, LANG } = process.env;
  // Without these no program finds the sound server.
  const soundServer = Object.entries(process.env).filter(([key]) => /^(XDG|PULSE)_/.test(key));
  return {
    PATH: PATH || '/usr/bin:/bin:/usr/local/bin:/opt/homebrew/bin',
    HOME,
    TMPDIR,
    USER,
    LANG: LANG || 'en_US.UTF-8',
    ...(process.platform === 'linux' && Object.fromEntries(soundServer)),
  };
}

function keepLast(stream: Readable, limit: number): () => string {
  let blocks: Buffer[] = [];
  let bytes = 0;
  const joined = () => Buffer.concat(blocks).subarray(-limit);
  stream.on('data', (block: Buffer) => {
    blocks.push(block);
    bytes += block.length;
    if (bytes < 2 * limit) return;
    blocks = [Buffer.from(joined())];
    bytes = limit;
  });
  return () => joined().toString('utf8');
}
