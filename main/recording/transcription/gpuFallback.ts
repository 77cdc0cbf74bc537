// When the speech program runs without the graphics card.

/**
 * `run` gets the arguments to add, and runs the program to its end: once more without the graphics card
 * when that may have made it crash.
 */
export async function runWithGpuFallback<T extends { code: number | null; signal: string | null }>(
  run: (extra: string[]) => Promise<T>,
  beforeRetry = () => {},
): Promise<T> {
  if (whisperForceNoGpu()) return run(NO_GPU);
  const ended = await run([]);
  const { code, signal } = ended;
  if (!shouldRetryOnCpu(code, signal)) return ended;
  console.error(
    `[whisper] backend crashed (code=${code} signal=${signal}), retrying with --no-gpu`,
  );
  beforeRetry();
  return run(NO_GPU);
}

const NO_GPU = ['-ng'];
const CRASHES: (string | null)[] = ['SIGSEGV', 'SIGBUS', 'SIGKILL', 'SIGABRT'];
/** Windows ends a crashed program with a code from here on, such as that of an access violation. */
const FIRST_CRASH_CODE = 0xc0000000;

/** A crash is mostly the graphics driver's; an ordinary failure would only happen again. */
export function shouldRetryOnCpu(code: number | null, signal: string | null): boolean {
  return CRASHES.includes(signal) || (signal === null && (code ?? 0) >= FIRST_CRASH_CODE);
}

export function whisperForceNoGpu(): boolean {
  return ['1', 'true', 'yes'].includes(process.env.ORBELO_WHISPER_NO_GPU ?? '');
}
