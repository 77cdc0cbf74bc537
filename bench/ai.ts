import { spawn } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { formatTranscript } from '../main/ai/transcriptText';
import type { invoke, subscribe } from '../renderer/data/bridge';
import type { Transcript } from '../shared/sessionFiles';
import { startApp } from '../test/app';
import { makeProfile } from '../test/profile';
import { installModelProgram, startModelServer } from '../test/standIn/modelServer';
import type { BenchRow } from './row';

declare const orbelo: { invoke: typeof invoke; subscribe: typeof subscribe };

const ROUNDS = 41;
const SESSION_ID = '20250602T070400-000000';

/**
 * How long a user waits for the first word of an hour's summary, beside a program that asks the same
 * server directly. What lies between is ours: the window, the main process, the files, the AI worker.
 */
export default async function (): Promise<BenchRow[]> {
  const server = await startServerProgram();
  const userData = await makeProfile({
    titles: ['An hour'],
    settings: { llm: { provider: 'ollama', ollamaUrl: server.url } },
  });
  const folder = join(userData, 'sessions', SESSION_ID);
  await writeFile(join(folder, 'transcript.json'), JSON.stringify(anHour()));
  const app = await startApp({ userData });
  try {
    const inWindow: number[] = [];
    const bare: number[] = [];
    // In turns, so that both meet the same computer.
    for (let round = 0; round < ROUNDS; round++) {
      inWindow.push(await app.window.evaluate(firstWordMs, SESSION_ID));
      bare.push(await bareFirstWordMs(server.url));
    }
    const more = (share: number) => `${(at(inWindow, share) - at(bare, share)).toFixed(1)} ms`;
    return [
      {
        name: 'first word of a summary in the window',
        value: `${at(inWindow, 0.5).toFixed(1)} ms`,
        note: `${more(0.5)} more than a bare request (limit 15 ms); ${more(0)} at best`,
      },
    ];
  } finally {
    await app.stop();
    await server.stop();
    await rm(userData, { recursive: true, force: true, maxRetries: 10 });
  }
}

/** A process of its own, as the real server is. */
async function startServerProgram() {
  const folder = await mkdtemp(join(tmpdir(), 'orbelo-bench-model-'));
  await installModelProgram(folder);
  const probe = await startModelServer();
  await probe.stop(); // leaves a port that is free
  const program = spawn(join(folder, 'ollama'), ['serve'], {
    env: { OLLAMA_HOST: new URL(probe.url).host },
    stdio: 'ignore',
  });
  while (!(await fetch(`${probe.url}/api/tags`).catch(() => null))) await delay(20);
  return {
    url: probe.url,
    async stop() {
      program.kill();
      await rm(folder, { recursive: true, force: true });
    },
  };
}

/** Runs in the window. */
async function firstWordMs(sessionId: string): Promise<number> {
  const startedMs = performance.now();
  const heard = new Promise<number>((resolve) => {
    const stop = orbelo.subscribe('ai:streamDelta', () => {
      stop();
      resolve(performance.now() - startedMs);
    });
  });
  await orbelo.invoke('summary:generate', { sessionId });
  return heard;
}

async function bareFirstWordMs(url: string): Promise<number> {
  const content = `Transcript:\n${formatTranscript(anHour())}`;
  const body = JSON.stringify({ model: 'bare', messages: [{ role: 'user', content }] });
  const startedMs = performance.now();
  const answer = await fetch(`${url}/api/chat`, { method: 'POST', body });
  const reader = answer.body!.getReader();
  await reader.read();
  const waitedMs = performance.now() - startedMs;
  while (!(await reader.read()).done);
  return waitedMs;
}

function anHour(): Transcript {
  return {
    schemaVersion: 1,
    sessionId: SESSION_ID,
    language: 'en',
    speakers: [{ id: 'spk_self', label: 'You' }],
    utterances: Array.from({ length: 700 }, (_, index) => ({
      id: `u${index}`,
      speakerId: 'spk_self',
      startSec: index * 5,
      endSec: index * 5 + 4.5,
      text: `So for number ${index} we agreed to look at it again next week.`,
    })),
  };
}

/** The value that this share of all values stays below. */
function at(values: number[], share: number): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length * share)]!;
}
