import { type ComponentProps, useEffect, useRef } from 'react';
import { sessionFileUrl } from '../../shared/mediaUrl';
import type { VideoSegment } from '../../shared/sessionFiles';

/** How far the picture may be from the sound before it is put back. By then it can be 0.1 s more. */
const DRIFT_SEC = { playing: 0.25, paused: 0.15 };

/** A piece of the recorded screen, silent, in step with a clock that runs elsewhere. */
export function VideoStage({
  sessionId,
  segment: { file, startSec },
  sec,
  isPlaying,
  ...props
}: {
  sessionId: string;
  segment: VideoSegment;
  /** Of the whole recording. */
  sec: number;
  isPlaying: boolean;
} & Pick<
  ComponentProps<'video'>,
  'className' | 'onClick' | 'onContextMenu' | 'onDoubleClick' | 'onError' | 'title'
>) {
  const video = useRef<HTMLVideoElement>(null);
  const ownSec = Math.max(0, sec - startSec);

  const follow = () => {
    const { current: element } = video;
    if (!element || element.readyState === 0) return;
    const allowed = isPlaying ? DRIFT_SEC.playing : DRIFT_SEC.paused;
    if (Math.abs(element.currentTime - ownSec) > allowed) element.currentTime = ownSec;
  };
  useEffect(follow, [ownSec, isPlaying]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each piece begins at rest
  useEffect(() => {
    if (isPlaying) video.current?.play().catch(() => {});
    else video.current?.pause();
  }, [isPlaying, file]);

  return (
    <video
      ref={video}
      src={sessionFileUrl(sessionId, `video/${file}`)}
      crossOrigin="anonymous"
      muted
      playsInline
      preload="auto"
      onLoadedMetadata={follow}
      {...props}
    />
  );
}
