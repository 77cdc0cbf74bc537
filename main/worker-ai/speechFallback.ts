// When the speech recogniser does without the graphics processor. Any process may load this.

/** The program's graphics back end crashed; the same run without it may well succeed. */
export function shouldRetryOnCpu(code: number | null, signal: NodeJS.Signals | null): boolean {
  if (signal) return ['SIGSEGV', 'SIGBUS', 'SIGKILL', 'SIGABRT'].includes(signal);
  return code !== null && code >= WINDOWS_CRASH;
}

/** Windows reports an access violation and its like as an exit code from here on. */
const WINDOWS_CRASH = 0xc0000000;

export function whisperForceNoGpu(): boolean {
  return ['1', 'true', 'yes'].includes(process.env.ORBELO_WHISPER_NO_GPU ?? '');
}
