import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { activeJobsBus, withActiveJob } from './activeJobsBus';
import { type PipelineState, pipelineBus } from './pipelineBus';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a pipeline run names its phases as it learns them, and leaves the screen once it is done', () => {
  const seen: PipelineState[] = [];
  const unsubscribe = pipelineBus.subscribe((state) => seen.push(state));
  pipelineBus.start('s1', 3, 'Weekly sync', ['too', 'few']);
  pipelineBus.step(5, 'titling');
  pipelineBus.fail('out of memory');
  expect(seen.map(({ status, total, phaseLabels }) => [status, total, phaseLabels])).toEqual([
    ['idle', 0, []],
    ['running', 3, [null, null, null]],
    ['running', 6, [null, null, null, null, null, 'titling']],
    ['error', 6, [null, null, null, null, null, 'titling']],
  ]);
  expect(seen.at(-1)).toMatchObject({
    index: 5,
    error: 'out of memory',
    sessionTitle: 'Weekly sync',
  });

  pipelineBus.finish();
  pipelineBus.start('s2', 1);
  vi.advanceTimersByTime(3000);
  expect(pipelineBus.get()).toMatchObject({ sessionId: 's2', status: 'running' });
  pipelineBus.finish();
  vi.advanceTimersByTime(3000);
  expect(pipelineBus.get()).toMatchObject({ sessionId: null, status: 'idle', phaseLabels: [] });
  unsubscribe();
});

test('a job is listed while it runs, also when it fails', async () => {
  const meta = { sessionId: 's1', sessionTitle: null, labelKey: 'jobs.label.summary' } as const;
  const job = withActiveJob(meta, () => Promise.reject(new Error('no-llm')));
  const during = activeJobsBus.list();
  await expect(job).rejects.toThrow('no-llm');
  expect(during).toMatchObject([meta]);
  expect(activeJobsBus.list()).toEqual([]);
});
