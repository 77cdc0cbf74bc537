import { makeSeekable } from './seekableVideo';

export type SeekableReply = { durationSec: number } | { error: string };

/** A process of its own: rewriting an hour of video takes seconds of work and much memory. */
process.on('message', async ({ path }: { path: string }) => {
  const reply: SeekableReply = await makeSeekable(path).then(
    (durationSec) => ({ durationSec }),
    (error) => ({ error: String(error?.message ?? error) }),
  );
  process.send!(reply);
});
