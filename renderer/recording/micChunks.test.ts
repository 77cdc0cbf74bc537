import { expect, test } from 'vitest';
import { chunkBuffer, encodeWavMono16, resampleLinear } from './micChunks';

test.each([
  { rate: 48000, blocks: 4613, samples: [80000, 80000, 36821] },
  { rate: 44100, blocks: 1723, samples: [80015] },
  { rate: 16000, blocks: 1, samples: [128] },
])('$blocks blocks at $rate Hz give chunks of $samples samples', ({ rate, blocks, samples }) => {
  const buffer = chunkBuffer(rate);
  const sizes: number[] = [];
  const take = () => {
    const chunk = buffer.take();
    if (chunk) sizes.push((chunk.wav.byteLength - 44) / 2);
  };
  for (let i = 0; i < blocks; i++) if (buffer.add(new Float32Array(128))) take();
  take();
  expect(sizes).toEqual(samples);
});

test('samples are clamped and rounded half up', () => {
  const wav = encodeWavMono16(Float32Array.of(1.5, -1, 0.5, -0.5), 16000);
  expect([...new Int16Array(wav, 44)]).toEqual([32767, -32767, 16384, -16383]);
  expect([...resampleLinear(Float32Array.of(0, 1, 2, 3, 4, 5), 48000, 32000)]).toEqual([
    0, 1.5, 3, 4.5,
  ]);
});
