import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { invoke, subscribe } from '../renderer/bridge';
import type { Transcript } from '../shared/sessionFiles';
import { startApp } from '../test/app';
import { makeProfile } from '../test/profile';
import { type ModelServer, startModelServer } from '../test/standIn/modelServer';
import type { BenchRow } from './row';

declare const orbelo: { invoke: typeof invoke; subscribe: typeof subscribe };

const ROUNDS = 41;

/**
 * How long a user waits for the first word of an hour's summary, beside a program that asks the same
 * server directly. What lies between is ours: the window, the main process, the files, the AI worker.
 */
export default async function (): Promise<BenchRow[]> {
  const model = await startModelServer();
  const userData = await makeProfile({
    titles: ['An hour'],
    settings: { llm: { provider: 'ollama', ollamaUrl: model.url } },
  });
  const sessionId = '20250602T070400-000000';
  const transcript = JSON.stringify(anHour(sessionId));
  await writeFile(join(userData, 'sessions', sessionId, 'transcript.json'), transcript);
  const app = await startApp({ userData });
  try {
    const inWindow: number[] = [];
    const bare: number[] = [];
    // In turns, so that both meet the same computer.
    for (let round = 0; round < ROUNDS; round++) {
      inWindow.push(await app.window.evaluate(firstWordMs, sessionId));
      bare.push(await bareFirstWordMs(model));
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
    await model.stop();
    await rm(userData, { recursive: true, force: true, maxRetries: 10 });
  }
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

/** The request that the program has just made, once more. */
async function bareFirstWordMs({ url, chats }: ModelServer): Promise<number> {
  const body = JSON.stringify(chats.at(-1)!.body);
  const startedMs = performance.now();
  const answer = await fetch(`${url}/api/chat`, { method: 'POST', body });
  const reader = answer.body!.getReader();
  await reader.read();
  const waitedMs = performance.now() - startedMs;
  while (!(await reader.read()).done);
  return waitedMs;
}

function anHour(sessionId: string): Transcript {
  return {
    schemaVersion: 1,
    sessionId,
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
