interface FrameTrack {
  track: MediaStreamTrack;
  send(frame: VideoFrame): void;
  /** Its source has gone. */
  end(): void;
}

/** A video track of the frames it is sent: far cheaper than the stream that a canvas has of its own. */
export function openFrameTrack(): FrameTrack {
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const writer = track.writable.getWriter();
  return {
    track,
    send(frame) {
      writer.write(frame).catch(() => frame.close()); // stopped meanwhile
    },
    end() {
      track.stop();
      track.dispatchEvent(new Event('ended')); // stop() alone tells nobody
    },
  };
}
