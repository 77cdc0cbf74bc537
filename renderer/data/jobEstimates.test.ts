import type { TFunction } from 'i18next';
import { expect, test } from 'vitest';
import type { TextKey } from '../../shared/translations';
import type { ActiveJob } from './activeJobsBus';
import { formatRoughEta, remainingCaption } from './jobEstimates';

const TEXTS: Record<string, string> = {
  'jobs.eta.fewSeconds': 'a few sec',
  'jobs.eta.secShort': 'sec',
  'jobs.eta.minShort': 'min',
  'jobs.eta.almostDone': 'almost done',
};
const t = ((key: string, values?: { label: string }) =>
  values ? `~${values.label}` : TEXTS[key]) as unknown as TFunction;

test.each([
  [5_000, '~a few sec'],
  [12_000, '~10 sec'],
  [15_000, '~20 sec'],
  [56_000, '~60 sec'],
  [89_000, '~1 min'],
  [90_000, '~1–2 min'],
  [120_000, '~2 min'],
  [125_000, '~2–3 min'],
])('%d ms is %s', (ms, text) => expect(formatRoughEta(ms, t)).toBe(text));

test('guesses count only beside a sound estimate, and an overrun is almost done', () => {
  const job = (labelKey: TextKey): ActiveJob => ({
    id: labelKey,
    sessionId: 's1',
    sessionTitle: null,
    startedAt: 0,
    labelKey,
  });
  const jobs = [
    job('jobs.label.summary'),
    job('jobs.label.tasks'),
    job('jobs.label.transcription'),
  ];
  const guess = { estimateMs: 40_000, confident: false, startedAt: 0 };
  const sound = { estimateMs: 30_000, confident: true, startedAt: 0 };
  const caption = (estimates: [string, typeof guess][], now = 0) =>
    remainingCaption(jobs, new Map(estimates), now, t);

  expect(caption([['s1:tasks', guess]])).toBeNull();
  expect(
    caption([
      ['s1:summary', sound],
      ['s1:tasks', guess],
    ]),
  ).toBe('~1 min');
  expect(caption([['s1:summary', sound]], 60_000)).toBe('almost done');
});
