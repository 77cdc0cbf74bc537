/** What is compared of a picture. */
export interface Fingerprint {
  /** 64 bits that hardly change when the picture hardly does. */
  hash: bigint;
  /** The grey picture, small. */
  grey: Uint8Array;
}

export interface DuplicateLimits {
  phashMaxDistance: number;
  ssimMin: number;
}

const HASH_SIDE = 32;
const HASH_FREQUENCIES = 8;
const WIDTH = 256;
const HEIGHT = 144;
const BLOCK = 8;

/** Decodes on the image library's own threads. Fails for a picture that can't be decoded. */
export async function scoreFrame(jpeg: Uint8Array): Promise<Fingerprint> {
  const { default: sharp } = await import('sharp'); // only a recording needs it, not the start
  const grey = await sharp(jpeg)
    .greyscale()
    .resize(WIDTH, HEIGHT, { fit: 'fill' })
    .raw()
    .toBuffer();
  const small = await sharp(grey, { raw: { width: WIDTH, height: HEIGHT, channels: 1 } })
    .resize(HASH_SIDE, HASH_SIDE, { fit: 'fill' })
    .raw()
    .toBuffer();
  return { hash: perceptualHash(small), grey };
}

export function isNearDuplicate(
  a: Fingerprint,
  b: Fingerprint,
  { phashMaxDistance, ssimMin }: DuplicateLimits,
): boolean {
  return differentBits(a.hash, b.hash) <= phashMaxDistance && similarity(a.grey, b.grey) >= ssimMin;
}

/** A bit for each of the lowest frequencies: whether there is more of it than of most. */
function perceptualHash(grey: Uint8Array): bigint {
  const frequencies = lowestFrequencies(grey);
  const middle = [...frequencies.slice(1)].sort((a, b) => a - b)[31]!;
  let hash = 0n;
  // The first one is the mean brightness, which says nothing about the picture.
  for (let i = 1; i < frequencies.length; i++) {
    if (frequencies[i]! > middle) hash |= 1n << BigInt(i);
  }
  return hash;
}

/** The 8 × 8 lowest frequencies of the picture's cosine transform. */
function lowestFrequencies(grey: Uint8Array): Float64Array {
  const rows = new Float64Array(HASH_SIDE * HASH_FREQUENCIES);
  for (let y = 0; y < HASH_SIDE; y++) {
    for (let u = 0; u < HASH_FREQUENCIES; u++) {
      let sum = 0;
      for (let x = 0; x < HASH_SIDE; x++) sum += grey[y * HASH_SIDE + x]! * cosine(u, x);
      rows[y * HASH_FREQUENCIES + u] = sum;
    }
  }
  const frequencies = new Float64Array(HASH_FREQUENCIES ** 2);
  for (let v = 0; v < HASH_FREQUENCIES; v++) {
    for (let u = 0; u < HASH_FREQUENCIES; u++) {
      let sum = 0;
      for (let y = 0; y < HASH_SIDE; y++) sum += rows[y * HASH_FREQUENCIES + u]! * cosine(v, y);
      frequencies[v * HASH_FREQUENCIES + u] = sum;
    }
  }
  return frequencies;
}

const COSINES = Float64Array.from({ length: HASH_FREQUENCIES * HASH_SIDE }, (_, i) => {
  const [frequency, place] = [Math.floor(i / HASH_SIDE), i % HASH_SIDE];
  return Math.cos((Math.PI * frequency * (2 * place + 1)) / (2 * HASH_SIDE));
});

function cosine(frequency: number, place: number): number {
  return COSINES[frequency * HASH_SIDE + place]!;
}

function differentBits(a: bigint, b: bigint): number {
  let count = 0;
  for (let rest = a ^ b; rest > 0n; rest &= rest - 1n) count += 1;
  return count;
}

/** Structural similarity (SSIM), 1 for equal pictures: the mean over blocks of 8 × 8 pixels. */
function similarity(a: Uint8Array, b: Uint8Array): number {
  let sum = 0;
  for (let y = 0; y < HEIGHT; y += BLOCK) {
    for (let x = 0; x < WIDTH; x += BLOCK) sum += blockSimilarity(a, b, y * WIDTH + x);
  }
  return sum / ((WIDTH / BLOCK) * (HEIGHT / BLOCK));
}

const C1 = (0.01 * 255) ** 2;
const C2 = (0.03 * 255) ** 2;

function blockSimilarity(a: Uint8Array, b: Uint8Array, start: number): number {
  let [sumA, sumB, squaresA, squaresB, products] = [0, 0, 0, 0, 0];
  for (let row = 0; row < BLOCK; row++) {
    for (let i = start + row * WIDTH; i < start + row * WIDTH + BLOCK; i++) {
      const [p, q] = [a[i]!, b[i]!];
      sumA += p;
      sumB += q;
      squaresA += p * p;
      squaresB += q * q;
      products += p * q;
    }
  }
  const count = BLOCK ** 2;
  const [meanA, meanB] = [sumA / count, sumB / count];
  const varianceA = squaresA / count - meanA ** 2;
  const varianceB = squaresB / count - meanB ** 2;
  const covariance = products / count - meanA * meanB;
  return (
    ((2 * meanA * meanB + C1) * (2 * covariance + C2)) /
    ((meanA ** 2 + meanB ** 2 + C1) * (varianceA + varianceB + C2))
  );
}
