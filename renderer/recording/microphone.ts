/** An open microphone, whose samples arrive in small blocks. */
export interface Microphone {
  readonly rate: number;
  /** Settles when everything has come that was said until now; what is said later is left out. */
  suspend(): Promise<void>;
  resume(): void | Promise<void>;
  /** Ends the blocks and gives the microphone back: `suspend` first, or sound that waits is lost. */
  release(): void;
}

type OnBlock = (samples: Float32Array) => void;

/**
 * Opens the named microphone and no other one; null is the system's default. `onLost` hears when the
 * device goes away, not of a release.
 */
export async function openMicrophone(
  deviceId: string | null,
  onBlock: OnBlock,
  onLost: () => void,
): Promise<Microphone> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: {
      echoCancellation: true,
      noiseSuppression: true,
      ...(deviceId && { deviceId: { exact: deviceId } }),
    },
  });
  const stopTracks = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  stream.getAudioTracks()[0]?.addEventListener('ended', onLost);
  try {
    const open = 'MediaStreamTrackProcessor' in window ? readTrack : readGraph;
    const microphone = await open(stream, onBlock);
    return {
      ...microphone,
      release() {
        microphone.release();
        stopTracks();
      },
    };
  } catch (error) {
    stopTracks();
    throw error;
  }
}

/** Blocks of 10 ms that wait while the page is busy: a minute's worth. */
const MOST_WAITING = 6000;
/** A microphone that delivers nothing for so many ticks is gone. A busy page skips ticks, so they are counted. */
const QUIET_TICKS = 5;
const QUIET_TICK_MS = 100;

/** Takes every sample that the microphone delivers, however busy the computer is. */
async function readTrack(stream: MediaStream, onBlock: OnBlock): Promise<Microphone> {
  const track = stream.getAudioTracks()[0]!;
  const { readable } = new MediaStreamTrackProcessor({ track, maxBufferSize: MOST_WAITING });
  const reader = readable.getReader();
  /** What was said outside of this time is left out, however late it is read. */
  let [fromMs, untilMs] = [0, Number.POSITIVE_INFINITY];
  /** From a block's time to its arrival, when the page isn't busy. */
  let delayMs = Number.POSITIVE_INFINITY;
  let afterBlock = (_isLater: boolean) => {};
  const take = (data: AudioData) => {
    const timeMs = data.timestamp / 1000;
    delayMs = Math.min(delayMs, performance.now() - timeMs);
    const saidMs = timeMs + delayMs;
    const isLater = saidMs > untilMs;
    if (!isLater && saidMs >= fromMs) {
      const samples = new Float32Array(data.numberOfFrames);
      data.copyTo(samples, { planeIndex: 0, format: 'f32-planar' });
      onBlock(samples);
    }
    data.close();
    afterBlock(isLater);
  };
  const first = await reader.read();
  if (!first.value) throw new Error('the microphone delivers nothing');
  const rate = first.value.sampleRate;
  const readOn = async () => {
    for (let next = first; next.value; next = await reader.read()) take(next.value);
  };
  // A caller that waits for this function knows the rate before the first block comes.
  setTimeout(() => readOn().catch(() => {}));
  return {
    rate,
    suspend() {
      untilMs = performance.now();
      return new Promise((resolve) => {
        let quietTicks = 0;
        const timer = setInterval(() => {
          quietTicks += 1;
          if (quietTicks === QUIET_TICKS) settle();
        }, QUIET_TICK_MS);
        const settle = () => {
          clearInterval(timer);
          resolve();
        };
        afterBlock = (isLater) => {
          quietTicks = 0;
          if (isLater) settle();
        };
      });
    },
    resume() {
      [fromMs, untilMs] = [performance.now(), Number.POSITIVE_INFINITY];
      afterBlock = () => {};
    },
    release() {
      reader.cancel().catch(() => {});
    },
  };
}

/** Runs on the audio thread. Only the first channel is recorded. */
export const micWorkletSource = `
class MicProcessor extends AudioWorkletProcessor {
  process(inputs) {
    const channel = inputs[0]?.[0];
    if (channel) {
      const samples = new Float32Array(channel);
      this.port.postMessage(samples, [samples.buffer]);
    }
    return true;
  }
}
registerProcessor('orbelo-mic', MicProcessor);
`;

/** For browsers that don't give out a track's samples. On a busy computer it can miss some. */
async function readGraph(stream: MediaStream, onBlock: OnBlock): Promise<Microphone> {
  const context = new AudioContext();
  try {
    await loadWorklet(context);
  } catch (error) {
    await context.close();
    throw error;
  }
  const source = context.createMediaStreamSource(stream);
  const worklet = new AudioWorkletNode(context, 'orbelo-mic');
  worklet.port.onmessage = ({ data }) => onBlock(data);
  // The graph runs only when it leads to an output, where nobody should hear the microphone.
  const silence = new GainNode(context, { gain: 0 });
  source.connect(worklet).connect(silence).connect(context.destination);
  return {
    rate: context.sampleRate,
    async suspend() {
      await context.suspend();
      await new Promise((resolve) => setTimeout(resolve)); // the last blocks are on their way
    },
    resume: () => context.resume(),
    release() {
      worklet.port.close();
      context.close().catch(() => {});
    },
  };
}

async function loadWorklet(context: AudioContext): Promise<void> {
  const url = URL.createObjectURL(new Blob([micWorkletSource], { type: 'text/javascript' }));
  try {
    await context.audioWorklet.addModule(url);
  } finally {
    URL.revokeObjectURL(url);
  }
}
