import { expect, test } from 'vitest';
import { type CardSourceContext, cardMediaFromFields, resolveCardSource } from './cardSources';

const context: CardSourceContext = {
  kind: 'recording',
  secByUtterance: new Map([
    ['u1', 0],
    ['u2', 75],
  ]),
  textByUtterance: new Map([
    ['u1', ' Tides turn. '],
    ['u2', ' '],
    ['u3', 'Currents follow.'],
  ]),
  pageByUtterance: new Map([['u3', 4]]),
};

test.each([
  { kind: 'recording', sources: ['gone', 'u1', 'u2'], source: { seekSec: 0 } },
  { kind: 'pdf', sources: ['u1', 'u3'], source: { pageNum: 4 } },
  { kind: 'pdf', sources: ['u1'], source: {} },
  {
    kind: 'text',
    sources: ['u1', 'u2', 'u3'],
    source: { sourceText: 'Tides turn.\n\nCurrents follow.' },
  },
  { kind: 'text', sources: undefined, source: {} },
] as const)('a card of a $kind session drawn from $sources', ({ kind, sources, source }) => {
  expect(resolveCardSource(sources && [...sources], { ...context, kind })).toEqual(source);
});

test('media stand one a line', () => {
  expect(cardMediaFromFields({ frontImages: 'a.png\n\nb.png', backAudio: '\n' })).toEqual({
    frontImages: ['a.png', 'b.png'],
  });
});
