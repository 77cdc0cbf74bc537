import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

/** What a second start leaves for the running program before it ends: a file in a folder that one watches. */
export interface HandOver {
  args: string[];
  workingFolder: string;
}

export function leaveHandOver(folder: string, handOver: HandOver): void {
  mkdirSync(folder, { recursive: true });
  const path = join(folder, `${Date.now()}-${process.pid}`);
  writeFileSync(`${path}.tmp`, JSON.stringify(handOver));
  renameSync(`${path}.tmp`, `${path}.json`);
}

/** Whether another start has left something after this moment. */
export function wasLeftSince(folder: string, timeMs: number): boolean {
  return (
    existsSync(folder) && readdirSync(folder).some((name) => Number.parseInt(name, 10) >= timeMs)
  );
}

/** Also takes what was left while nobody listened. Returns the way to stop. */
export function takeHandOvers(folder: string, take: (handOver: HandOver) => void): () => void {
  mkdirSync(folder, { recursive: true });
  const takeAll = () => {
    for (const name of readdirSync(folder).sort()) {
      if (!name.endsWith('.json')) continue;
      const text = readFileSync(join(folder, name), 'utf8');
      rmSync(join(folder, name));
      take(JSON.parse(text));
    }
  };
  const watcher = watch(folder, takeAll).unref();
  takeAll();
  return () => watcher.close();
}
