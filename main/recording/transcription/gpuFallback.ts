// When the speech program runs without the graphics card. Imports nothing, so that the AI worker can load it too.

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
