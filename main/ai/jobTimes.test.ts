import { expect, test } from 'vitest';
import { estimateJobMs, recordJobSample, type TimingBucket } from './jobTimes';

test('estimates follow the jobs before', async () => {
  const bucket: TimingBucket = { provider: 'ollama', key: 'ollama:gemma:summary' };
  const estimate = () => estimateJobMs(bucket, 30_000);
  expect(await estimate()).toEqual({ estimateMs: 54_000, confident: false });
  await recordJobSample(bucket, 0, 500); // says nothing
  await recordJobSample(bucket, 1000, 1000);
  await recordJobSample(bucket, 2000, 6000);
  expect(await estimate()).toEqual({ estimateMs: 60_000, confident: false });
  for (let job = 0; job < 10; job++) await recordJobSample(bucket, 1000, 100);
  expect(await estimate()).toEqual({ estimateMs: 3000, confident: true });
});
