import { expect, test, vi } from 'vitest';
import { lendCameras, openCameraStream } from './camera';

test('a camera that opens when nobody waits for it any more is given back at once', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });
  const track = { stop: vi.fn() };
  let openNow = (_: unknown) => {};
  const getUserMedia = vi.fn(() => new Promise((resolve) => (openNow = resolve)));
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  lendCameras();

  const opening = expect(openCameraStream({})).rejects.toThrow('no window can open a camera');
  await vi.waitFor(() => expect(getUserMedia).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(15_000);
  await opening;
  // What was sent before this has arrived by then.
  await new Promise((resolve) => setImmediate(() => setImmediate(resolve)));
  openNow({ getVideoTracks: () => [track] });
  await vi.waitFor(() => expect(track.stop).toHaveBeenCalled());
  expect(getUserMedia).toHaveBeenCalledOnce();
});
