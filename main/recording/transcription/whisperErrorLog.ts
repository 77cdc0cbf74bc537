import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { now, userDataFile } from '../../store/foundations';

export function whisperLastErrorLogPath(): string {
  return userDataFile('logs', 'whisper-last-error.log');
}

/** Keeps everything the recogniser said before it failed, for the user to look at. Never fails. */
export async function writeLastErrorLog(failure: {
  sessionId: string;
  engine: string;
  model: string;
  error: string;
  stderr: string;
}): Promise<void> {
  const { sessionId, engine, model, error, stderr } = failure;
  const path = whisperLastErrorLogPath();
  try {
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, [now(), sessionId, engine, model, error, '', stderr].join('\n'));
  } catch {
    // The failure itself has been reported.
  }
}
