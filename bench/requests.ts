import { startApp } from '../test/app';
import type { BenchRow } from './row';

/** From the page to the main process and back, with everything that checks the messages on the way. */
export default async function (): Promise<BenchRow[]> {
  const app = await startApp();
  try {
    const measure = async (name: string, request: string, times: number): Promise<BenchRow> => {
      const ms = await app.window.evaluate<number>(
        `(async () => {
          const times = [];
          for (let i = 0; i < ${times}; i++) {
            const start = performance.now();
            await ${request};
            times.push(performance.now() - start);
          }
          return times.sort((a, b) => a - b)[${times} >> 1];
        })()`,
      );
      return { name, value: `${ms.toFixed(1)} ms`, note: `median of ${times}` };
    };
    // Nothing records this session, so the answer comes at once.
    const chunk = (bytes: number) =>
      `orbelo.invoke('capture:videoChunk', {
        sessionId: 'none', seg: 0, seq: 0, last: false, bytes: new ArrayBuffer(${bytes}) })`;
    await measure('warm up', "orbelo.invoke('ui:getZoomFactor', {})", 500);
    return [
      await measure('an empty request', "orbelo.invoke('ui:getZoomFactor', {})", 1000),
      await measure('with 160 kB of sound', chunk(160_000), 100),
      await measure('with 5 MB of video', chunk(5_000_000), 15),
    ];
  } finally {
    await app.stop();
  }
}
