import { expect, test } from 'vitest';
import { normalizeInlineLatex } from './inlineLatex';

test.each([
  ['from \\(a \\to b\\) to \\[x \\leq\n\\infty\\]', 'from a → b to x ≤\n∞'],
  [String.raw`$\alpha\cdots\omega$ costs $5 or $6`, 'α…ω costs $5 or $6'],
  [String.raw`\pir \left(1\right) \Phi 5\% a\,b`, String.raw`πr \left(1\right) \Phi 5% a b`],
])('%s', (latex, plain) => {
  expect(normalizeInlineLatex(latex)).toBe(plain);
});
