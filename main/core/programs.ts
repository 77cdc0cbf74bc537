import { type ChildProcess, type ChildProcessByStdio, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';

export interface ProgramOptions {
  onStdoutLine?: (line: string) => void;
  onStderrLine?: (line: string) => void;
  signal?: AbortSignal;
  timeoutMs?: number;
}

export interface ProgramResult {
  code: number | null;
  signal: NodeJS.Signals | null;
  stderr: string;
}

const STDERR_KEPT = 1 << 20;
const KILL_AFTER_MS = 3000;

const running = new Set<ChildProcessByStdio<Writable | null, Readable, Readable>>();
// A recogniser or a sound capture must not outlive the program.
process.on('exit', () => {
  for (const child of running) child.kill();
});

/** Runs a program to its end; fails only when it can't be started. */
export function runProgram(
  path: string,
  args: string[],
  options: ProgramOptions = {},
): Promise<ProgramResult> {
  const { onStdoutLine, onStderrLine, signal, timeoutMs } = options;
  return new Promise((resolve, reject) => {
    const child = startProgram(path, args, 'ignore');
    if (onStdoutLine) createInterface({ input: child.stdout }).on('line', onStdoutLine);
    else child.stdout.resume();
    if (onStderrLine) createInterface({ input: child.stderr }).on('line', onStderrLine);
    const stderr = keepLast(child.stderr, STDERR_KEPT);

    const stop = () => void endProgram(child);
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

/** Starts a program that the caller reads and ends itself. Never goes through a shell. */
export function startProgram<S extends 'pipe' | 'ignore'>(path: string, args: string[], stdin: S) {
  const child = spawn(path, args, {
    stdio: [stdin, 'pipe', 'pipe'],
    env: programEnvironment(),
    windowsHide: true,
  }) as ChildProcessByStdio<S extends 'pipe' ? Writable : null, Readable, Readable>;
  running.add(child);
  child.once('error', () => running.delete(child));
  child.once('exit', () => running.delete(child));
  return child;
}

/** Asks the program to end, and kills it when it hasn't within 3 s. */
export async function endProgram(child: ChildProcess): Promise<void> {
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

/** Keys and tokens of the program's own environment are nothing that others need to know. */
function programEnvironment(): NodeJS.ProcessEnv {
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
