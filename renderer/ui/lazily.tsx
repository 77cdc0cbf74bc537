import { type ComponentType, useEffect, useState } from 'react';

/**
 * A piece that is seldom needed, in a script of its own: what the window starts with stays small.
 * Until it is loaded, and should that fail, nothing stands in its place.
 */
export function lazily<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | null = null;
  // biome-ignore lint/correctness/noComponentHookFactories: made once for each piece
  return function Lazily(props: Props) {
    const [Piece, setPiece] = useState(() => loaded);
    useEffect(() => {
      load().then(
        (piece) => {
          loaded = piece;
          setPiece(() => piece);
        },
        (failure) => console.warn('[window] a piece could not be loaded:', failure),
      );
    }, []);
    return Piece && <Piece {...props} />;
  };
}
