import { Fragment, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';

/** A part of a long page that is drawn only once it comes near the screen. `height` is a good guess. */
export function WhenNear({ height, children }: { height: number; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  const [wasNear, setWasNear] = useState(false);
  // What is on the screen from the start comes with its first picture.
  useLayoutEffect(() => {
    if ((place.current?.getBoundingClientRect().top ?? 0) < innerHeight) setWasNear(true);
  }, []);
  useEffect(() => {
    if (wasNear || !place.current) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setWasNear(true),
      { root: place.current.closest('main'), rootMargin: '1000px', scrollMargin: '1000px' },
    );
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [wasNear]);
  return wasNear ? children : <div ref={place} style={{ height }} />;
}

/** A long list, of which the pieces near the screen are drawn. `height` is a good guess for one item. */
export function InPieces<Item>({
  items,
  size = 24,
  height,
  children,
}: {
  items: Item[];
  /** The default fills whole rows, whether they hold one item, two, three or four. */
  size?: number;
  height: number;
  children: (piece: Item[]) => ReactNode;
}) {
  const starts = items.flatMap((_, at) => (at % size === 0 ? at : []));
  return starts.map((start) => {
    const piece = items.slice(start, start + size);
    // The first needs no measuring: whoever comes to the list sees it.
    if (start === 0) return <Fragment key={start}>{children(piece)}</Fragment>;
    return (
      <WhenNear key={start} height={piece.length * height}>
        {children(piece)}
      </WhenNear>
    );
  });
}
