import { useCallback, useEffect, useRef, useState } from 'react';
import { type FailureCode, failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { type ChunkBuffer, chunkBuffer } from './micChunks';
import { type Microphone, openMicrophone } from './microphone';

export interface MicOption {
  deviceId: string;
  label: string;
}

export interface MicChunk {
  /** The chunk's number in the session. */
  index: number;
  /** A complete WAV file. */
  wav: ArrayBuffer;
  durationSec: number;
}

export interface MicState {
  recording: boolean;
  paused: boolean;
  devices: MicOption[];
  /** The microphone to open next; null is the system's default. */
  selectedDeviceId: string | null;
  chunkCount: number;
  /** Recorded time since the last start, pauses excluded. */
  elapsedSec: number;
  error: string | null;
}

export interface MicCapture extends MicState {
  /**
   * Opens the microphone, which can take a second, without recording yet. False leaves the reason in
   * `error`.
   */
  open(deviceId?: string): Promise<boolean>;
  /** Records the open microphone from this moment on. */
  start(initialIndex?: number): void;
  /** Settles when every chunk has been handled, with those that `onChunk` has refused to the end. */
  stop(): Promise<MicChunk[]>;
  pause(): Promise<void>;
  resume(): Promise<void>;
  /** A microphone that is being recorded is changed at once; the clock runs on. */
  setSelectedDeviceId(deviceId: string | null): void;
  /** The sinking level for meters. It changes 20 times a second, too often to draw a page for. */
  peak(): number;
}

const TICK_MS = 50;
const TICKS_PER_CLOCK = 5;
const PEAK_DECAY = 0.7;

/** What only the capture itself needs to know of the recorded microphone. */
interface Live {
  microphone: Microphone;
  buffer: ChunkBuffer;
  /** How much sound there is, which must keep pace with the clock. */
  heardSec: number;
  nextIndex: number;
  startedMs: number;
  pausedTotalMs: number;
  pausedSinceMs: number | null;
  ticker: number;
}

/** Records a microphone in chunks of 5 s, each of which goes to `onChunk`. */
export function useMicCapture({
  onChunk,
}: {
  onChunk: (chunk: MicChunk) => Promise<void>;
}): MicCapture {
  const [state, setState] = useState<MicState>({
    recording: false,
    paused: false,
    devices: [],
    selectedDeviceId: null,
    chunkCount: 0,
    elapsedSec: 0,
    error: null,
  });
  const [chunkError, setChunkError] = useState<string | null>(null);
  const update = useCallback(
    (changed: Partial<MicState>) => setState((before) => ({ ...before, ...changed })),
    [],
  );
  const handler = useRef(onChunk);
  handler.current = onChunk;
  const selected = useRef(state.selectedDeviceId);
  selected.current = state.selectedDeviceId;
  const live = useRef<Live | null>(null);
  const opened = useRef<Microphone | null>(null);
  /** Tells a microphone that opens too late that nobody wants it any more. */
  const attempt = useRef(0);
  const underWay = useRef(new Set<Promise<void>>());
  /** Kept until there is room for them again. */
  const unwritten = useRef<MicChunk[]>([]);
  const peak = useRef(0);

  const refreshDevices = useCallback(async () => {
    try {
      const devices = await listMicrophones();
      setState((before) => ({
        ...before,
        devices,
        selectedDeviceId: devices.some(({ deviceId }) => deviceId === before.selectedDeviceId)
          ? before.selectedDeviceId
          : (devices[0]?.deviceId ?? null),
      }));
    } catch (error) {
      update({ error: microphoneFailure(error) });
    }
  }, [update]);

  const hand = useCallback((chunk: MicChunk) => {
    const handled = handler
      .current(chunk)
      .then(
        () => {
          // What stood in the way, such as a full disk, is over.
          setChunkError(null);
          unwritten.current.splice(0).forEach(hand);
        },
        (error) => {
          unwritten.current.push(chunk);
          setChunkError(messageOf(error));
        },
      )
      .finally(() => underWay.current.delete(handled));
    underWay.current.add(handled);
  }, []);

  const flushChunk = useCallback(
    (from: Live) => {
      const chunk = from.buffer.take();
      if (!chunk) return;
      hand({ index: from.nextIndex++, ...chunk });
      setState((before) => ({ ...before, chunkCount: before.chunkCount + 1 }));
    },
    [hand],
  );

  const stop = useCallback(async () => {
    attempt.current += 1;
    // In a busy window the last words are still waiting to be read.
    if (live.current?.pausedSinceMs === null) await live.current.microphone.suspend();
    const ended = live.current;
    live.current = null;
    opened.current?.release();
    opened.current = null;
    if (ended) {
      window.clearInterval(ended.ticker);
      flushChunk(ended);
    }
    unwritten.current.splice(0).forEach(hand);
    while (underWay.current.size > 0) await Promise.all(underWay.current);
    peak.current = 0;
    update({ recording: false, paused: false });
    setChunkError(null);
    return unwritten.current.splice(0);
  }, [flushChunk, hand, update]);

  /** Its sound counts only while it is the recorded one. Null when it opened too late. */
  const openDevice = useCallback(
    async (deviceId: string | null): Promise<Microphone | null> => {
      attempt.current += 1;
      const thisAttempt = attempt.current;
      let microphone: Microphone | null = null;
      const isRecorded = () => live.current !== null && live.current.microphone === microphone;
      const onBlock = (samples: Float32Array) => {
        if (!live.current || !isRecorded()) return;
        peak.current = Math.max(peak.current, loudest(samples));
        if (take(live.current, samples)) flushChunk(live.current);
      };
      const onLost = () => {
        if (!live.current || !isRecorded()) return;
        flushChunk(live.current);
        update({ error: failure('mic-lost').message });
      };
      microphone = await openMicrophone(deviceId, onBlock, onLost);
      if (attempt.current === thisAttempt) return microphone;
      microphone.release();
      return null;
    },
    [flushChunk, update],
  );

  const open = useCallback<MicCapture['open']>(
    async (deviceId) => {
      update({ error: null, chunkCount: 0, elapsedSec: 0 });
      setChunkError(null);
      unwritten.current = [];
      if (deviceId) update({ selectedDeviceId: deviceId });
      try {
        opened.current = await openDevice(deviceId ?? selected.current);
      } catch (error) {
        update({ error: microphoneFailure(error) });
        return false;
      }
      if (!opened.current) return false;
      // Names are only told once a microphone has been opened.
      void refreshDevices();
      return true;
    },
    [openDevice, refreshDevices, update],
  );

  /** The old microphone is recorded until the new one is open. */
  const changeDevice = useCallback(
    async (deviceId: string | null) => {
      try {
        const microphone = await openDevice(deviceId);
        const current = live.current;
        if (!microphone || !current) return microphone?.release();
        const isPaused = current.pausedSinceMs !== null;
        await (isPaused ? microphone : current.microphone).suspend();
        flushChunk(current);
        current.microphone.release();
        opened.current = microphone;
        Object.assign(current, { microphone, buffer: chunkBuffer(microphone.rate) });
        // What a lost microphone didn't hear is silence, so that all that follows stays in its place.
        const silence = new Float32Array(microphone.rate / 10);
        while (elapsedSec(current) - current.heardSec > 0.1) {
          if (take(current, silence)) flushChunk(current);
        }
        update({ error: null });
      } catch (error) {
        update({ error: microphoneFailure(error) });
      }
    },
    [flushChunk, openDevice, update],
  );

  const start = useCallback<MicCapture['start']>(
    (initialIndex = 0) => {
      const microphone = opened.current;
      if (!microphone) return;
      void microphone.resume(); // what was said before, and still waits, isn't wanted
      live.current = {
        microphone,
        buffer: chunkBuffer(microphone.rate),
        heardSec: 0,
        nextIndex: initialIndex,
        startedMs: performance.now(),
        pausedTotalMs: 0,
        pausedSinceMs: null,
        ticker: startTicker(live, peak, (elapsedSec) => update({ elapsedSec })),
      };
      update({ recording: true });
    },
    [update],
  );

  const pause = useCallback(async () => {
    if (!live.current || live.current.pausedSinceMs !== null) return;
    live.current.pausedSinceMs = performance.now();
    await live.current.microphone.suspend();
    update({ paused: true });
  }, [update]);

  const resume = useCallback(async () => {
    const { current } = live;
    if (!current || current.pausedSinceMs === null) return;
    current.pausedTotalMs += performance.now() - current.pausedSinceMs;
    current.pausedSinceMs = null;
    await current.microphone.resume();
    update({ paused: false });
  }, [update]);

  useEffect(() => {
    void refreshDevices();
    const { mediaDevices } = navigator;
    const onChange = () => void refreshDevices();
    // A reload takes the page away without a word to its components: what there is goes out now.
    const onLeave = (event: BeforeUnloadEvent) => {
      if (live.current) flushChunk(live.current);
      if (unwritten.current.length > 0) event.preventDefault(); // the user is asked
    };
    mediaDevices.addEventListener('devicechange', onChange);
    window.addEventListener('beforeunload', onLeave);
    return () => {
      mediaDevices.removeEventListener('devicechange', onChange);
      window.removeEventListener('beforeunload', onLeave);
      void stop();
    };
  }, [flushChunk, refreshDevices, stop]);

  return {
    ...state,
    error: state.error ?? chunkError,
    open,
    start,
    stop,
    pause,
    resume,
    setSelectedDeviceId: useCallback(
      (deviceId) => {
        update({ selectedDeviceId: deviceId });
        if (live.current) void changeDevice(deviceId);
      },
      [changeDevice, update],
    ),
    peak: useCallback(() => peak.current, []),
  };
}

async function listMicrophones(): Promise<MicOption[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices
    .filter(({ kind }) => kind === 'audioinput')
    .map(({ deviceId, label }) => ({
      deviceId,
      label: label || `Mic ${deviceId.slice(0, 6)}`,
    }));
}

function startTicker(
  live: { current: Live | null },
  peak: { current: number },
  onClock: (elapsedSec: number) => void,
): number {
  let ticks = 0;
  return window.setInterval(() => {
    peak.current *= PEAK_DECAY;
    ticks += 1;
    if (ticks % TICKS_PER_CLOCK !== 0 || !live.current) return;
    onClock(elapsedSec(live.current));
  }, TICK_MS);
}

function elapsedSec({ startedMs, pausedTotalMs, pausedSinceMs }: Live): number {
  return ((pausedSinceMs ?? performance.now()) - startedMs - pausedTotalMs) / 1000;
}

/** True once there is enough for a chunk. */
function take(live: Live, samples: Float32Array): boolean {
  live.heardSec += samples.length / live.microphone.rate;
  return live.buffer.add(samples);
}

function loudest(samples: Float32Array): number {
  let peak = 0;
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample));
  return peak;
}

const FAILURES: Record<string, FailureCode> = {
  NotAllowedError: 'mic-refused',
  NotFoundError: 'mic-missing',
  OverconstrainedError: 'mic-missing',
};

function microphoneFailure(error: unknown): string {
  const { name = '' } = error as Partial<DOMException>;
  return failure(FAILURES[name] ?? 'mic-failed', messageOf(error)).message;
}
