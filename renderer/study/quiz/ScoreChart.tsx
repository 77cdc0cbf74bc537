import { useTranslation } from 'react-i18next';
import { formatDay } from '../../data/format';
import styles from './history.module.css';

export interface ChartPoint {
  /** ISO time. */
  date: string;
  scorePct: number;
  label?: string;
}

const WIDTH = 400;
const LEFT = 30;
const RIGHT = WIDTH - 8;
const TOP = 8;
const BOTTOM_MARGIN = 18;

/** Scores over time, in the order given. */
export function ScoreChart({ points, height = 120 }: { points: ChartPoint[]; height?: number }) {
  const { t } = useTranslation();
  if (points.length === 0) return null;
  const yOf = scale(height);
  const places = chartPlaces(points, height);
  const labels = points.map(
    ({ date, scorePct, label }) =>
      `${shortDate(date)} — ${Math.round(scorePct)}%${label ? ` — ${label}` : ''}`,
  );
  return (
    <div
      className={styles.chart}
      style={{ height }}
      role="img"
      aria-label={`${t('quiz.history.title')}: ${labels.join(', ')}`}
    >
      {/* Only lines are drawn: they may be stretched to any width, unlike dots and words. */}
      <svg
        viewBox={`${LEFT} 0 ${RIGHT - LEFT} ${height}`}
        preserveAspectRatio="none"
        aria-hidden="true"
      >
        {[0, 50, 100].map((scorePct) => (
          <line
            key={scorePct}
            x1={LEFT}
            x2={RIGHT}
            y1={yOf(scorePct)}
            y2={yOf(scorePct)}
            strokeDasharray={scorePct > 0 ? '3 3' : undefined}
          />
        ))}
        <path d={`M${places.map(({ x, y }) => `${x.toFixed(1)},${y.toFixed(1)}`).join('L')}`} />
      </svg>
      {[0, 50, 100].map((scorePct) => (
        <span key={scorePct} className={styles.scale} style={{ top: yOf(scorePct) }}>
          {scorePct}%
        </span>
      ))}
      {places.map(({ x, y }, index) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: a point is its place in the row
          key={index}
          title={labels[index]}
          style={{ left: `${((x - LEFT) / (RIGHT - LEFT)) * 100}%`, top: y }}
        />
      ))}
      <small>{shortDate(points[0]!.date)}</small>
      {points.length > 1 && <small>{shortDate(points.at(-1)!.date)}</small>}
    </div>
  );
}

/** A single point stands in the middle. */
export function chartPlaces(
  points: Pick<ChartPoint, 'scorePct'>[],
  height: number,
): { x: number; y: number }[] {
  const yOf = scale(height);
  return points.map(({ scorePct }, index) => ({
    x: LEFT + (points.length > 1 ? index / (points.length - 1) : 0.5) * (RIGHT - LEFT),
    y: yOf(scorePct),
  }));
}

function scale(height: number): (scorePct: number) => number {
  const bottom = height - BOTTOM_MARGIN;
  return (scorePct) => bottom - (scorePct / 100) * (bottom - TOP);
}

function shortDate(iso: string): string {
  return formatDay(iso, { month: 'short', day: 'numeric' });
}
