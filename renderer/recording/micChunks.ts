export const TARGET_RATE = 16000;
export const CHUNK_SECONDS = 5;
export const TARGET_CHUNK_FRAMES = TARGET_RATE * CHUNK_SECONDS;

const HEADER_BYTES = 44;

/** Gathers the microphone's samples until they make a chunk. */
export interface ChunkBuffer {
  /** True once there is enough for a chunk. */
  add(block: Float32Array): boolean;
  /** The gathered samples as a mono 16 kHz WAV file; null when there are none. */
  take(): { wav: ArrayBuffer; durationSec: number } | null;
}

export function chunkBuffer(rate: number): ChunkBuffer {
  const enough = Math.round((TARGET_CHUNK_FRAMES * rate) / TARGET_RATE);
  let blocks: Float32Array[] = [];
  let frames = 0;
  return {
    add(block) {
      blocks.push(block);
      frames += block.length;
      return frames >= enough;
    },
    take() {
      if (frames === 0) return null;
      const samples = resampleLinear(join(blocks, frames), rate, TARGET_RATE);
      blocks = [];
      frames = 0;
      const wav = encodeWavMono16(samples, TARGET_RATE);
      return { wav, durationSec: samples.length / TARGET_RATE };
    },
  };
}

export function resampleLinear(input: Float32Array, inRate: number, outRate: number): Float32Array {
  if (inRate === outRate) return input;
  const ratio = inRate / outRate;
  const output = new Float32Array(Math.floor(input.length / ratio));
  for (let i = 0; i < output.length; i++) {
    const position = i * ratio;
    const before = Math.floor(position);
    const after = Math.min(before + 1, input.length - 1);
    const part = position - before;
    output[i] = input[before]! * (1 - part) + input[after]! * part;
  }
  return output;
}

export function encodeWavMono16(samples: Float32Array, sampleRate: number): ArrayBuffer {
  const dataBytes = samples.length * 2;
  const wav = new ArrayBuffer(HEADER_BYTES + dataBytes);
  const view = new DataView(wav);
  writeString(view, 0, 'RIFF');
  view.setUint32(4, 36 + dataBytes, true);
  writeString(view, 8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true); // PCM
  view.setUint16(22, 1, true); // one channel
  view.setUint32(24, sampleRate, true);
  view.setUint32(28, sampleRate * 2, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  writeString(view, 36, 'data');
  view.setUint32(40, dataBytes, true);
  for (let i = 0; i < samples.length; i++) {
    const sample = Math.max(-1, Math.min(1, samples[i]!));
    view.setInt16(HEADER_BYTES + i * 2, Math.round(sample * 32767), true);
  }
  return wav;
}

function writeString(view: DataView, offset: number, text: string): void {
  for (let i = 0; i < text.length; i++) view.setUint8(offset + i, text.charCodeAt(i));
}

function join(blocks: Float32Array[], frames: number): Float32Array {
  const joined = new Float32Array(frames);
  let at = 0;
  for (const block of blocks) {
    joined.set(block, at);
    at += block.length;
  }
  return joined;
}
