import { type CSSProperties, useState } from 'react';
import { createPortal } from 'react-dom';
import styles from './Confetti.module.css';

const CELEBRATION_COLORS = ['#fbbf24', '#f472b6', '#34d399', '#60a5fa', '#a78bfa', '#fb7185'];

/** One burst over the whole window; none for whoever asks for less motion. */
export function Confetti({ count = 70 }: { count?: number }) {
  const [pieces] = useState(() =>
    matchMedia('(prefers-reduced-motion: reduce)').matches
      ? []
      : Array.from({ length: count }, (_, number) => pieceStyle(number)),
  );
  return createPortal(
    <div className={styles.confetti} aria-hidden="true">
      {pieces.map((style, number) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change places
        <i key={number} style={style} />
      ))}
    </div>,
    document.body,
  );
}

function pieceStyle(number: number): CSSProperties {
  const between = (from: number, to: number) => from + Math.random() * (to - from);
  const size = between(7, 14);
  const isRound = Math.random() > 0.5;
  return {
    '--x': `${between(-340, 340)}px`,
    '--y': `${between(220, 540)}px`,
    '--turn': `${between(-540, 540)}deg`,
    width: size,
    height: isRound ? size : size / 2,
    borderRadius: isRound ? '50%' : 2,
    background: CELEBRATION_COLORS[number % CELEBRATION_COLORS.length],
    animationDelay: `${between(0, 0.12)}s`,
    animationDuration: `${between(1.1, 1.8)}s`,
  } as CSSProperties;
}
