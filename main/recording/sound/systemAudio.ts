import { execFile } from 'node:child_process';
import { createInterface } from 'node:readline';
import { helperInstalled, startHelper } from '../../core/helperPrograms';
import { endedOrKilled } from '../../core/programs';
import { captureLog } from '../../store/sessions';
import { openSystemTrack, type SystemTrack } from './systemTrack';
import { SAMPLE_RATE } from './wav';

const READY_WITHIN_MS = 10_000;
const RESTART_AFTER_MS = 1000;
const MOST_RESTARTS = 5;

interface Options {
  /** Also what Orbelo itself plays. */
  includeApp: boolean;
  /** False until the recording begins: what is played before is left out. */
  isWanted: () => boolean;
  /** The recorded seconds, which the track keeps pace with. */
  recordedSec: () => number;
}

interface Capture extends Options {
  sessionId: string;
  track: SystemTrack;
  program: Awaited<ReturnType<typeof startProgram>> | null;
  restarts: number;
  restartTimer: NodeJS.Timeout | undefined;
  stopping: boolean;
}

let current: Capture | null = null;

/** On Linux the computer's sound is there only while a sound server runs. */
export async function systemAudioSupported(): Promise<boolean> {
  if (!helperInstalled('audiocap')) return false;
  if (process.platform !== 'linux' || process.env.ORBELO_AUDIOCAP) return true;
  return new Promise((resolve) => {
    execFile('pactl', ['info'], { timeout: 2000 }, (error) => resolve(!error));
  });
}

/** Records what the computer plays into `system/`, until `stopSystemAudio`. */
export async function startSystemAudio(sessionId: string, options: Options): Promise<void> {
  if (current) throw new Error('system audio capture already running');
  const capture: Capture = {
    ...options,
    sessionId,
    track: await openSystemTrack(sessionId, options.recordedSec),
    program: null,
    restarts: 0,
    restartTimer: undefined,
    stopping: false,
  };
  current = capture;
  try {
    await launch(capture);
  } catch (error) {
    current = null;
    throw error;
  }
}

export async function stopSystemAudio(): Promise<void> {
  const capture = current;
  if (!capture) return;
  capture.stopping = true;
  clearTimeout(capture.restartTimer);
  await capture.program?.stop();
  await capture.track.close();
  current = null;
}

async function launch(capture: Capture): Promise<void> {
  const { sessionId, includeApp, isWanted, track } = capture;
  const program = await startProgram(includeApp, async (block) => {
    if (isWanted()) await track.add(block);
  });
  if (capture.stopping) return program.stop();
  capture.program = program;
  program.ended.then((reason) => {
    capture.program = null;
    if (capture.stopping) return;
    console.error(`[audiocap] ended by itself: ${reason}`);
    captureLog(sessionId, `audiocap ended by itself: ${reason}`);
    restartLater(capture);
  });
}

function restartLater(capture: Capture): void {
  if (capture.stopping || capture.restarts >= MOST_RESTARTS) return;
  capture.restarts += 1;
  capture.restartTimer = setTimeout(() => {
    launch(capture).catch((error) => {
      console.error(`[audiocap] ${error.message}`);
      captureLog(capture.sessionId, `audiocap: ${error.message}`);
      restartLater(capture);
    });
  }, RESTART_AFTER_MS);
}

/** Settles once the program captures. It ends by itself when its input closes, so also with Orbelo. */
async function startProgram(includeApp: boolean, onBlock: (block: Buffer) => Promise<void>) {
  const args = ['--rate', String(SAMPLE_RATE)];
  if (!includeApp) args.push('--exclude-pid', String(process.pid));
  const child = startHelper('audiocap', args, 'pipe');
  child.stdin.on('error', () => {});

  let lastLine = '';
  const ended = new Promise<string>((resolve) => {
    child.once('error', (error) => resolve(error.message));
    child.once('close', (code, signal) => resolve(lastLine || `exit code ${code ?? signal}`));
  });
  const ready = new Promise<boolean>((resolve) => {
    createInterface({ input: child.stderr }).on('line', (line) => {
      if (line.trim() === 'ready') return resolve(true);
      lastLine = line;
      console.error(`[audiocap] ${line}`);
    });
    ended.then(() => resolve(false));
    setTimeout(() => resolve(false), READY_WITHIN_MS).unref();
  });
  const reading = (async () => {
    for await (const block of child.stdout) await onBlock(block);
  })().catch((error) => {
    lastLine = error.message;
    child.kill();
  });

  const stop = async () => {
    child.stdin.end();
    await endedOrKilled(child);
    // What a killed script had started still holds its output open.
    if (child.signalCode === 'SIGKILL')
      for (const end of [child.stdout, child.stderr]) end.destroy();
    await reading;
  };
  if (!(await ready)) {
    await stop();
    throw new Error(`system audio capture failed: ${await ended}`);
  }
  return { ended, stop };
}
