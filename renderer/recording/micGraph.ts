/** The open microphone, whose samples arrive in small blocks. */
export interface MicGraph {
  readonly rate: number;
  suspend(): Promise<void>;
  resume(): Promise<void>;
  /** Ends the blocks and gives the microphone back. */
  release(): void;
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

/** Opens the named microphone and no other one; null is the system's default. */
export async function openMicGraph(
  deviceId: string | null,
  onBlock: (samples: Float32Array) => void,
): Promise<MicGraph> {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: {
      echoCancellation: true,
      noiseSuppression: true,
      ...(deviceId && { deviceId: { exact: deviceId } }),
    },
  });
  const context = new AudioContext();
  const release = () => {
    for (const track of stream.getTracks()) track.stop();
    context.close().catch(() => {});
  };
  try {
    await loadWorklet(context);
    const source = context.createMediaStreamSource(stream);
    const worklet = new AudioWorkletNode(context, 'orbelo-mic');
    worklet.port.onmessage = ({ data }) => onBlock(data);
    // The graph runs only when it leads to an output, where nobody should hear the microphone.
    const silence = new GainNode(context, { gain: 0 });
    source.connect(worklet).connect(silence).connect(context.destination);
    return {
      rate: context.sampleRate,
      suspend: () => context.suspend(),
      resume: () => context.resume(),
      release() {
        worklet.port.close();
        worklet.disconnect();
        source.disconnect();
        release();
      },
    };
  } catch (error) {
    release();
    throw error;
  }
}

async function loadWorklet(context: AudioContext): Promise<void> {
  const url = URL.createObjectURL(new Blob([micWorkletSource], { type: 'text/javascript' }));
  try {
    await context.audioWorklet.addModule(url);
  } finally {
    URL.revokeObjectURL(url);
  }
}
