import { useEffect, useMemo, useRef, useState } from 'react';
import { useLatest } from '../data/useLatest';

export { useLatest };

export interface Kept<T> {
  /** What the page was last drawn with. */
  value: T;
  /** What it is at this moment, also in the middle of an operation that began long ago. */
  readonly current: T;
  set(next: T): void;
}

/** State that operations read between their steps. */
export function useKept<T>(initial: T): Kept<T> {
  const [value, setValue] = useState(initial);
  const now = useRef(initial);
  return {
    value,
    get current() {
      return now.current;
    },
    set(next) {
      now.current = next;
      setValue(next);
    },
  };
}

export interface OwnClock {
  elapsedSec: number;
  paused: boolean;
  start(fromSec?: number): void;
  pause(): void;
  resume(): void;
  stop(): void;
}

const CLOCK_MS = 250;

/** Recorded time without a microphone that would count it. */
export function useOwnClock(): OwnClock {
  const [elapsedSec, setElapsedSec] = useState(0);
  const [paused, setPaused] = useState(false);
  const clock = useRef<{ countedMs: number; runsSince: number | null } | null>(null);
  const timer = useRef<number | undefined>(undefined);
  useEffect(() => () => window.clearInterval(timer.current), []);

  return useMemo(() => {
    const countedMs = () => {
      if (!clock.current) return 0;
      const { runsSince } = clock.current;
      return clock.current.countedMs + (runsSince === null ? 0 : performance.now() - runsSince);
    };
    const show = () => setElapsedSec(countedMs() / 1000);
    const run = (isRunning: boolean) => {
      if (!clock.current) return;
      clock.current = {
        countedMs: countedMs(),
        runsSince: isRunning ? performance.now() : null,
      };
      setPaused(!isRunning);
      show();
    };
    const stop = () => {
      window.clearInterval(timer.current);
      clock.current = null;
      setPaused(false);
      show();
    };
    return {
      start(fromSec = 0) {
        stop();
        clock.current = { countedMs: fromSec * 1000, runsSince: performance.now() };
        timer.current = window.setInterval(show, CLOCK_MS);
        show();
      },
      pause: () => run(false),
      resume: () => run(true),
      stop,
      elapsedSec,
      paused,
    };
  }, [elapsedSec, paused]);
}

/** Stops the recording once, when its time is up. The main process steps in when this window doesn't. */
export function useAutoStop(watch: {
  recording: boolean;
  autoStopSec: number;
  elapsedSec: number;
  stop: () => Promise<void>;
}): void {
  const latest = useLatest(watch);
  const { recording, autoStopSec } = watch;
  useEffect(() => {
    if (!recording || autoStopSec <= 0) return;
    const timer = window.setInterval(() => {
      if (latest.current.elapsedSec < autoStopSec) return;
      window.clearInterval(timer);
      latest.current.stop().catch((error) => console.warn('[recording] auto-stop failed:', error));
    }, 1000);
    return () => window.clearInterval(timer);
  }, [recording, autoStopSec, latest]);
}
