/**
 * Shows every frame of a video track to `onFrame`, until the returned function is called. A frame must
 * not be kept: its source would have to copy the whole picture before it can draw the next. (A video
 * element does keep them, which costs more processor time than the encoder needs.)
 */
export function readFrames(
  track: MediaStreamVideoTrack,
  onFrame: (frame: VideoFrame) => Promise<void>,
): () => void {
  const reader = new MediaStreamTrackProcessor({ track }).readable.getReader();
  const readOn = async () => {
    for (;;) {
      const { value: frame } = await reader.read();
      if (!frame) return;
      // A frame that can't be read is one picture less; the next may do.
      await onFrame(frame).catch(() => {});
      frame.close();
    }
  };
  readOn().catch(() => {}); // the track has ended
  return () => void reader.cancel().catch(() => {});
}
