import { type ChildProcess, spawn } from 'node:child_process';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { platform } from '../../platform';
import { failure } from '../../shared/failures';
import { emitEvent } from '../core/ipc';
import { endProgram } from '../core/programs';
import { ollamaProgram } from './ollamaProgram';

/** The user's own server. */
export const DEFAULT_URL = 'http://127.0.0.1:11434';
/** The server that Orbelo starts. It outlives the program, which finds it again here. */
const MANAGED_HOST = '127.0.0.1:11435';
export const MANAGED_URL = `http://${MANAGED_HOST}`;

const POLL_INTERVAL_MS = 400;
const DEFAULT_TIMEOUT_MS = 15_000;
const PROBE_TIMEOUT_MS = 1500;

export interface OllamaServer {
  reachable: boolean;
  baseUrl: string;
  /** It answered without being started. */
  alreadyRunning: boolean;
  /** Only when it can't be reached: a failure's text, with its code. */
  error?: string;
}

/**
 * Finds a local model server, or starts the one that ships with Orbelo or is installed. A server that
 * the user has set up at another address is only asked.
 */
export async function ensureOllamaRunning(
  baseUrl: string = DEFAULT_URL,
  options: { spawn?: boolean; timeoutMs?: number } = {},
): Promise<OllamaServer> {
  const url = withoutSlash(baseUrl);
  if (url !== DEFAULT_URL && url !== MANAGED_URL) {
    if (await probe(url)) return running(url);
    const reason = isLocalhost(url)
      ? `ollama not reachable at ${url} — start it on the configured port`
      : 'remote ollama endpoint unreachable — start it on the host machine';
    return unreachable(url, failure('llm-server-down', reason));
  }
  if (await probe(DEFAULT_URL)) return running(DEFAULT_URL);
  if (await probe(MANAGED_URL)) return running(MANAGED_URL);
  if (options.spawn === false) {
    return unreachable(MANAGED_URL, failure('llm-server-down', 'no local ollama running'));
  }
  return startManaged(options.timeoutMs ?? DEFAULT_TIMEOUT_MS);
}

export async function probe(url: string): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(PROBE_TIMEOUT_MS);
    const answer = await fetch(`${url}/api/tags`, { signal });
    // Read to its end, or the connection couldn't be used again.
    await answer.arrayBuffer();
    return answer.ok;
  } catch {
    return false;
  }
}

export function isLocalhost(url: string): boolean {
  try {
    return ['127.0.0.1', 'localhost', '[::1]'].includes(new URL(url).hostname);
  } catch {
    return false;
  }
}

function withoutSlash(url: string): string {
  return url.replace(/\/$/, '');
}

/** Stops the server that this run has started; one that was found running is left alone. */
export async function stopManagedOllama(): Promise<void> {
  const server = managed;
  managed = null;
  if (server) await endProgram(server);
}

let managed: ChildProcess | null = null;
let launch: Promise<boolean> | null = null;

/** Callers that arrive during a start wait for the same one. */
async function startManaged(timeoutMs: number): Promise<OllamaServer> {
  const program = ollamaProgram();
  if (!program) return unreachable(MANAGED_URL, failure('llm-server-missing'));
  if (!launch) {
    emitEvent('llm:ollamaAutostart', { phase: 'starting' });
    launch = launchManagedAndWait(program, timeoutMs).finally(() => {
      launch = null;
    });
  }
  if (!(await launch)) {
    return failedStart(failure('llm-server-down', `${program} did not become ready in time`));
  }
  emitEvent('llm:ollamaAutostart', { phase: 'done', ok: true });
  return { reachable: true, baseUrl: MANAGED_URL, alreadyRunning: false };
}

async function launchManagedAndWait(program: string, timeoutMs: number): Promise<boolean> {
  const modelsDir = join(platform.app.userDataPath(), 'ollama-models');
  await mkdir(modelsDir, { recursive: true }).catch(() => {});
  // One that was too slow for an earlier caller is still on its way.
  if (!managed) spawnManaged(program, modelsDir);
  const deadline = Date.now() + timeoutMs;
  while (Date.now() < deadline) {
    if (await probe(MANAGED_URL)) return true;
    await delay(POLL_INTERVAL_MS);
  }
  return false;
}

function spawnManaged(program: string, modelsDir: string): void {
  const child = spawn(program, ['serve'], {
    detached: true,
    stdio: 'ignore',
    windowsHide: true,
    env: { ...process.env, OLLAMA_HOST: MANAGED_HOST, OLLAMA_MODELS: modelsDir },
  });
  const forget = () => {
    if (managed === child) managed = null;
  };
  child.on('exit', forget);
  child.on('error', (error) => {
    forget();
    console.error(`[ollama-autostart] spawn ${program} failed: ${error}`);
  });
  child.unref();
  managed = child;
}

function running(baseUrl: string): OllamaServer {
  return { reachable: true, baseUrl, alreadyRunning: true };
}

function unreachable(baseUrl: string, { message: error }: Error): OllamaServer {
  return { reachable: false, baseUrl, alreadyRunning: false, error };
}

function failedStart(reason: Error): OllamaServer {
  emitEvent('llm:ollamaAutostart', { phase: 'done', ok: false, error: reason.message });
  return unreachable(MANAGED_URL, reason);
}
