import { makeSeekable } from './seekableVideo';

export interface SeekableRequest {
  path: string;
  recordedSec?: number;
}

export type SeekableReply = { durationSec: number } | { error: string };

/** A process of its own: rewriting an hour of video takes seconds of work and much memory. */
process.on('message', async ({ path, recordedSec }: SeekableRequest) => {
  const reply: SeekableReply = await makeSeekable(path, recordedSec).then(
    (durationSec) => ({ durationSec }),
    (error) => ({ error: String(error?.message ?? error) }),
  );
  process.send!(reply);
});
