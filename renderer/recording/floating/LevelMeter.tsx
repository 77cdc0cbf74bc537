import styles from './LevelMeter.module.css';

/** How loud it is. The ear hears levels closer together than they are, so the bar does, too. */
export function LevelMeter({ peak, muted }: { peak: number; muted: boolean }) {
  const { percent, level } = meterLevel(peak, muted);
  return (
    <div className={styles.meter} data-level={level}>
      <i style={{ width: `${percent}%` }} />
    </div>
  );
}

export function meterLevel(peak: number, muted: boolean) {
  const percent = Math.round(100 * Math.min(1, Math.max(0, peak) ** (1 / 3)));
  const level = percent > 92 ? 'over' : percent > 75 ? 'high' : 'fine';
  return { percent, level: muted ? 'off' : level };
}
