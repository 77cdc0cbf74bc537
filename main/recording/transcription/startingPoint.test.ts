import { expect, test } from 'vitest';
import type { Transcript, Utterance } from '../../../shared/sessionFiles';
import { startingPoint } from './startingPoint';

const progress = { doneSec: 40, totalSec: 100 };

test.each([
  { stored: 'nothing', kinds: null, from: 0, kept: [], saves: true },
  { stored: 'a finished text', kinds: [undefined, 'final'], from: 0, kept: [], saves: false },
  {
    stored: 'half a run',
    kinds: [undefined, undefined],
    progress,
    from: 40,
    kept: [0, 1],
    saves: true,
  },
  { stored: 'live text', kinds: ['live', 'live'], progress, from: 0, kept: [], saves: true },
  {
    stored: 'half a run over live text',
    kinds: ['final', 'live'],
    progress,
    from: 40,
    kept: [0],
    saves: true,
  },
  {
    stored: 'half a run over other tracks',
    kinds: [undefined],
    progress: { doneSec: 40, totalSec: 102 },
    from: 0,
    kept: [],
    saves: true,
  },
] as const)('after $stored', ({ kinds, from, kept, saves, ...rest }) => {
  const utterances = (kinds ?? []).map(
    (kind, index): Utterance => ({
      id: `u${index}`,
      speakerId: 'spk_self',
      startSec: index,
      endSec: index + 1,
      text: 'x',
      kind,
    }),
  );
  const stored: Transcript | null = kinds && {
    schemaVersion: 1,
    sessionId: 's',
    speakers: [],
    utterances,
    progress: 'progress' in rest ? rest.progress : undefined,
  };
  const start = startingPoint(stored, 100.5);
  expect(start.startSec).toBe(from);
  expect(start.kept.map(({ id }) => id)).toEqual(kept.map((index) => `u${index}`));
  expect(start.savesCheckpoints).toBe(saves);
});
