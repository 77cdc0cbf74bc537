import { join } from 'node:path';
import { platform } from '../../platform';
import type { SeekableReply } from './seekableVideoProcess';

/** Gives a recorded video file its duration and index, away from this process. */
export function makeSeekable(path: string): Promise<number> {
  const script = join(platform.app.appPath(), 'dist', 'main', 'seekable-video.js');
  const helper = platform.startHelperProcess(script, 'orbelo-video');
  return new Promise<number>((resolve, reject) => {
    helper.on('message', (message) => {
      const reply = message as SeekableReply;
      if ('error' in reply) reject(new Error(reply.error));
      else resolve(reply.durationSec);
    });
    helper.on('exit', (code) => reject(new Error(`video helper ended with code ${code}`)));
    helper.postMessage({ path });
  }).finally(() => helper.kill());
}
