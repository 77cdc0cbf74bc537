import { join } from 'node:path';
import { platform } from '../../../platform';
import type { SeekableReply, SeekableRequest } from './seekableVideoProcess';

export interface VideoHelper {
  /** One at a time. */
  makeSeekable(path: string, recordedSec?: number): Promise<number>;
  close(): void;
}

/** Gives recorded video files their duration and index in a process of its own, until `close`. */
export function openVideoHelper(): VideoHelper {
  const script = join(platform.app.appPath(), 'dist', 'main', 'seekable-video.js');
  const helper = platform.startHelperProcess(script, 'orbelo-video');
  let settle: (reply: SeekableReply) => void = () => {};
  let ended: SeekableReply | null = null;
  helper.on('message', (message) => settle(message as SeekableReply));
  helper.on('exit', (code) => {
    ended = { error: `video helper ended with code ${code}` };
    settle(ended);
  });
  return {
    makeSeekable: (path, recordedSec) =>
      new Promise((resolve, reject) => {
        settle = (reply) =>
          'error' in reply ? reject(new Error(reply.error)) : resolve(reply.durationSec);
        if (ended) settle(ended);
        else helper.postMessage({ path, recordedSec } satisfies SeekableRequest);
      }),
    close: () => helper.kill(),
  };
}
