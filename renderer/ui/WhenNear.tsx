import { type ReactNode, useEffect, useRef, useState } from 'react';

/** A part of a long page that is drawn only once it comes near the screen. `height` is a good guess. */
export function WhenNear({ height, children }: { height: number; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  const [wasNear, setWasNear] = useState(false);
  useEffect(() => {
    if (wasNear || !place.current) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setWasNear(true),
      { root: place.current.closest('main'), rootMargin: '1000px' },
    );
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [wasNear]);
  return wasNear ? children : <div ref={place} style={{ height }} />;
}
