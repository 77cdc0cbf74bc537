import { type RefObject, useEffect, useState } from 'react';

const HINT_MS = 4000;

/** Shows an element on the whole screen, and says for a moment how to leave. */
export function useSessionReviewFullscreen(frame: RefObject<HTMLElement | null>) {
  const [isFullscreen, setIsFullscreen] = useState(false);
  const [showEscHint, setShowEscHint] = useState(false);
  useEffect(() => {
    let timer: number | undefined;
    const follow = () => {
      const isFull = frame.current !== null && document.fullscreenElement === frame.current;
      window.clearTimeout(timer);
      setIsFullscreen(isFull);
      setShowEscHint(isFull);
      if (isFull) timer = window.setTimeout(() => setShowEscHint(false), HINT_MS);
    };
    document.addEventListener('fullscreenchange', follow);
    return () => {
      document.removeEventListener('fullscreenchange', follow);
      window.clearTimeout(timer);
    };
  }, [frame]);

  const toggleFullscreen = () => {
    const done = document.fullscreenElement
      ? document.exitFullscreen()
      : frame.current?.requestFullscreen();
    done?.catch(() => {});
  };
  return { isFullscreen, showEscHint, toggleFullscreen };
}
