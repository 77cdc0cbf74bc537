import { useCallback, useEffect, useRef, useState } from 'react';

export const SILENCE_WATCH_SEC = 7;
const SILENCE_PEAK_THRESHOLD = 0.01;
/** As often as the level sinks, so that a short click is not missed. */
const LISTEN_MS = 50;

export interface SilenceWatchdog {
  silenceWarning: boolean;
  /** Until the next pause or stop. */
  dismiss(): void;
  /** Listens anew, as to another microphone. */
  restart(): void;
}

/** Notices a microphone that delivers no sound: muted, or not the one the user speaks into. */
export function useSilenceWatchdog({
  watching,
  peak,
}: {
  /** A microphone is being recorded. */
  watching: boolean;
  peak: () => number;
}): SilenceWatchdog {
  const [silenceWarning, setSilenceWarning] = useState(false);
  const watch = useRef({ sinceMs: 0, isOver: false });

  useEffect(() => {
    if (!watching) return;
    watch.current = { sinceMs: performance.now(), isOver: false };
    const timer = window.setInterval(() => {
      const { current } = watch;
      if (current.isOver) return;
      // Once it was heard, a silence is only a silence.
      if (peak() > SILENCE_PEAK_THRESHOLD) current.isOver = true;
      const isSilent = performance.now() - current.sinceMs >= SILENCE_WATCH_SEC * 1000;
      setSilenceWarning(isSilent && !current.isOver);
    }, LISTEN_MS);
    return () => {
      window.clearInterval(timer);
      setSilenceWarning(false);
    };
  }, [watching, peak]);

  return {
    silenceWarning,
    dismiss: useCallback(() => {
      watch.current.isOver = true;
      setSilenceWarning(false);
    }, []),
    restart: useCallback(() => {
      watch.current = { sinceMs: performance.now(), isOver: false };
      setSilenceWarning(false);
    }, []),
  };
}
