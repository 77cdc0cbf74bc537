import { type MediaTracks, readMediaTracks } from './mediaTracks';
import { makeSeekable } from './seekableVideo';

/** What the process does, each for one file. */
const jobs = { makeSeekable, readMediaTracks };
type Jobs = typeof jobs;

export type VideoJob = {
  [J in keyof Jobs]: { job: J; args: Parameters<Jobs[J]> };
}[keyof Jobs];
export type VideoReply = { result: number | MediaTracks } | { error: string };

/** A process of its own: an hour of video is seconds of work and much memory. */
process.on('message', async ({ job, args }: VideoJob) => {
  const work = jobs[job] as (...args: unknown[]) => Promise<number | MediaTracks>;
  const reply: VideoReply = await work(...args).then(
    (result) => ({ result }),
    (error) => ({ error: String(error?.message ?? error) }),
  );
  process.send!(reply);
});
