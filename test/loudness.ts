/** Steps a second. */
export const LOUDNESS_RATE = 100;
const STEP_BYTES = (2 * 16000) / LOUDNESS_RATE;
const SMOOTHED_STEPS = 10;
/** Of samples around 100, -50 dB: what is quieter counts as silence. */
const AUDIBLE_POWER = 100 ** 2;

/** How loud 16 kHz samples are to an ear, step by step, each with the tenth of a second that begins there. */
export function loudness(samples: Buffer): number[] {
  const energies: number[] = [];
  for (let at = 0; at + STEP_BYTES <= samples.length; at += STEP_BYTES) {
    let energy = 0;
    for (let i = at; i < at + STEP_BYTES; i += 2) energy += samples.readInt16LE(i) ** 2;
    energies.push(energy);
  }
  return energies.map((_, step) => {
    const near = energies.slice(step, step + SMOOTHED_STEPS);
    const power = near.reduce((sum, energy) => sum + energy, 0) / ((near.length * STEP_BYTES) / 2);
    return Math.log10(power + AUDIBLE_POWER);
  });
}

/** Where a part fits best into the whole, in steps, and how well: 1 is the same curve. */
export function matchOf(part: number[], whole: number[]): { at: number; correlation: number } {
  let best = { at: 0, correlation: -1 };
  for (let at = 0; at + part.length <= whole.length; at++) {
    const found = correlation(part, whole.slice(at, at + part.length));
    if (found > best.correlation) best = { at, correlation: found };
  }
  return best;
}

function correlation(a: number[], b: number[]): number {
  const [meanA, meanB] = [mean(a), mean(b)];
  let [products, squaresA, squaresB] = [0, 0, 0];
  a.forEach((value, i) => {
    const [p, q] = [value - meanA, b[i]! - meanB];
    products += p * q;
    squaresA += p * p;
    squaresB += q * q;
  });
  return products / Math.sqrt(squaresA * squaresB || 1);
}

function mean(values: number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
