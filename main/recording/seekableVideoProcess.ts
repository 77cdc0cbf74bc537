import { makeSeekable } from './seekableVideo';

/** A process of its own: rewriting an hour of video takes seconds of work and much memory. */
export interface SeekableRequest {
  path: string;
}
export type SeekableReply = { path: string } & ({ durationSec: number } | { error: string });

process.on('message', async ({ path }: SeekableRequest) => {
  const reply: SeekableReply = await makeSeekable(path).then(
    (durationSec) => ({ path, durationSec }),
    (error) => ({ path, error: String(error?.message ?? error) }),
  );
  process.send!(reply);
});
