import { join } from 'node:path';
import { platform } from '../../../platform';
import type { MediaTracks } from './mediaTracks';
import type { VideoJob, VideoReply } from './videoHelperProcess';

/** One job at a time. */
export interface VideoHelper {
  makeSeekable(path: string, recordedSec?: number): Promise<number>;
  readMediaTracks(path: string): Promise<MediaTracks>;
  close(): void;
}

/** Works on video files in a process of its own, until `close`. */
export function openVideoHelper(): VideoHelper {
  const script = join(platform.app.appPath(), 'dist', 'main', 'video-helper.js');
  const helper = platform.startHelperProcess(script, 'orbelo-video');
  let settle: (reply: VideoReply) => void = () => {};
  let ended: VideoReply | null = null;
  helper.on('message', (message) => settle(message as VideoReply));
  helper.on('exit', (code) => {
    ended = { error: `video helper ended with code ${code}` };
    settle(ended);
  });
  const run = <T>(job: VideoJob) =>
    new Promise<T>((resolve, reject) => {
      settle = (reply) =>
        'error' in reply ? reject(new Error(reply.error)) : resolve(reply.result as T);
      if (ended) settle(ended);
      else helper.postMessage(job);
    });
  return {
    makeSeekable: (...args) => run({ job: 'makeSeekable', args }),
    readMediaTracks: (...args) => run({ job: 'readMediaTracks', args }),
    close: () => helper.kill(),
  };
}
