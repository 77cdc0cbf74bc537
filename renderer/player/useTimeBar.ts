import { type MouseEvent, useState } from 'react';
import type { MediaClock } from './useMediaClock';

/** A line on which a click plays from there and a drag goes there. `endSec` lies at its right end. */
export function useTimeBar({ seek, seekAndPlay }: MediaClock, endSec: number) {
  const [hoverSec, setHoverSec] = useState<number | null>(null);
  const secAt = ({ clientX, currentTarget }: MouseEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    return width > 0 ? Math.min(1, Math.max(0, (clientX - left) / width)) * endSec : 0;
  };
  return {
    hoverSec,
    handlers: {
      onClick: (event: MouseEvent<HTMLElement>) => seekAndPlay(secAt(event)),
      onMouseMove(event: MouseEvent<HTMLElement>) {
        const sec = secAt(event);
        if (event.buttons === 1) seek(sec);
        setHoverSec(sec);
      },
      onMouseLeave: () => setHoverSec(null),
    },
  };
}

/** Where a second lies on such a line. */
export function percentOf(sec: number, endSec: number): string {
  return `${endSec > 0 ? Math.min(100, Math.max(0, (sec / endSec) * 100)) : 0}%`;
}
