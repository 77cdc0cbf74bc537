import { type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { messageOf } from '../../shared/messageOf';

interface ClockState {
  /** The shown second. */
  sec: number;
  isPlaying: boolean;
  /** The sound's length is known and it can be played. */
  isReady: boolean;
  /** 0 until it is known. */
  durationSec: number;
  error: string | null;
}

const SILENT = { isPlaying: false, isReady: false, durationSec: 0, error: null };

/** Less than this is no other place in the sound. */
const SAME_PLACE_SEC = 0.25;

/**
 * The sound is the clock of everything that is shown beside it. What is asked of it before it has
 * loaded, it does as soon as it can. `endSec` holds the last second there is.
 */
export function useMediaClock(startSec: number, endSec: RefObject<number>) {
  const element = useRef<HTMLAudioElement | null>(null);
  const meant = useRef({ sec: startSec, plays: false, isAhead: false });
  const [state, setState] = useState<ClockState>({ ...SILENT, sec: startSec });

  const actions = useMemo(() => {
    const change = (changed: Partial<ClockState>) =>
      setState((state) => ({ ...state, ...changed }));
    const start = (audio: HTMLAudioElement) => {
      audio.play().catch((failure) => {
        // Another place or another track was chosen before it began: that one plays.
        if (failure?.name !== 'AbortError') change({ error: messageOf(failure) });
      });
    };
    // One place at a time: a time line that is dragged asks for more than the sound can go to.
    const place = (audio: HTMLAudioElement) => {
      meant.current.isAhead = audio.seeking;
      if (!audio.seeking) audio.currentTime = meant.current.sec;
    };
    const seek = (sec: number) => {
      const target = Math.min(Math.max(0, sec), endSec.current);
      meant.current.sec = target;
      change({ sec: target });
      if (element.current && element.current.readyState > 0) place(element.current);
    };
    const play = () => {
      if (element.current && element.current.readyState > 0) start(element.current);
      else meant.current.plays = true;
    };
    return {
      seek,
      play,
      seekAndPlay(sec: number) {
        seek(sec);
        play();
      },
      pause() {
        meant.current.plays = false;
        element.current?.pause();
      },
      toggle() {
        if (!element.current) return;
        if (element.current.paused) play();
        else element.current.pause();
      },
      /** The second it stands at now, or is on its way to. */
      now: () => meant.current.sec,

      /** For the element that plays it. */
      events: {
        onLoadedMetadata({ currentTarget: audio }: { currentTarget: HTMLAudioElement }) {
          const durationSec = Number.isFinite(audio.duration) ? audio.duration : 0;
          change({ isReady: true, error: null, durationSec });
          const { sec, plays } = meant.current;
          if (sec > 0 && Math.abs(audio.currentTime - sec) > SAME_PLACE_SEC) {
            audio.currentTime = Math.min(sec, durationSec || sec);
          }
          if (!plays) return;
          meant.current.plays = false;
          start(audio);
        },
        onTimeUpdate({ currentTarget: audio }: { currentTarget: HTMLAudioElement }) {
          if (audio.paused || meant.current.isAhead) return;
          meant.current.sec = audio.currentTime;
          change({ sec: audio.currentTime });
        },
        onSeeked({ currentTarget: audio }: { currentTarget: HTMLAudioElement }) {
          if (meant.current.isAhead) place(audio);
        },
        onPlay: () => change({ isPlaying: true }),
        onPause: () => change({ isPlaying: false }),
        onEnded: () => change({ isPlaying: false }),
      },

      /** The sound is another one now, or none. */
      reset() {
        meant.current.isAhead = false;
        change(SILENT);
      },
      fail: (error: string) => change({ error }),
    };
  }, [endSec]);

  return { ...state, ...actions, element };
}

export type MediaClock = ReturnType<typeof useMediaClock>;
export type Volume = ReturnType<typeof useVolume>;

/** Volume is the listener's, whatever plays. */
export function useVolume({ element, isReady }: MediaClock) {
  const [volume, setVolume] = useState(1);
  const [isMuted, setIsMuted] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new sound begins at full volume
  useEffect(() => {
    if (element.current) Object.assign(element.current, { volume, muted: isMuted });
  }, [element, isReady, volume, isMuted]);
  return {
    volume,
    isMuted,
    setVolume(next: number) {
      setVolume(next);
      setIsMuted(next === 0);
    },
    toggleMuted: () => setIsMuted(!isMuted),
  };
}
