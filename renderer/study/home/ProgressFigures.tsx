import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { LevelProgress } from '../../../shared/gamification';
import { Icon } from '../../ui/Icon';
import styles from './ProgressFigures.module.css';

const RADIUS = 52;

/** How much of a circle is drawn, as the dashes of its line. */
export function ringDash(fraction: number, radius: number) {
  const strokeDasharray = 2 * Math.PI * radius;
  const drawn = Math.min(1, Math.max(0, fraction));
  return { strokeDasharray, strokeDashoffset: strokeDasharray * (1 - drawn) };
}

export function LevelRing({
  level,
  rankKey,
  xpIntoLevel,
  xpForNextLevel,
}: Omit<LevelProgress, 'totalXp'>) {
  const { t } = useTranslation();
  const xp = Math.max(0, xpForNextLevel - xpIntoLevel);
  return (
    <Figure
      ring={{ fraction: xpForNextLevel > 0 ? xpIntoLevel / xpForNextLevel : 1, look: styles.level }}
      label={t(`gamification.rank.${rankKey}`)}
      details={t('gamification.xpToNext', { xp })}
    >
      <small>{t('gamification.level')}</small>
      <b>{level}</b>
    </Figure>
  );
}

export function DailyGoalRing({ xpEarned, dailyGoal }: { xpEarned: number; dailyGoal: number }) {
  const { t } = useTranslation();
  const isMet = xpEarned >= dailyGoal;
  return (
    <Figure
      ring={{ fraction: dailyGoal > 0 ? xpEarned / dailyGoal : 0, look: isMet && styles.met }}
      label={t('gamification.dailyGoal.label')}
      details={t(isMet ? 'gamification.dailyGoal.done' : 'gamification.dailyGoal.xpToday')}
    >
      {isMet ? (
        <Icon name="check" className={styles.metMark} />
      ) : (
        <>
          <b>{xpEarned}</b>
          <small>/ {dailyGoal}</small>
        </>
      )}
    </Figure>
  );
}

function Figure({
  ring,
  label,
  details,
  children,
}: {
  ring: { fraction: number; look?: string | false };
  label: string;
  details: string;
  children: ReactNode;
}) {
  const circle = { cx: 60, cy: 60, r: RADIUS };
  return (
    <div className={styles.figure}>
      <div className={styles.art}>
        <svg className={styles.ring} viewBox="0 0 120 120" aria-hidden="true">
          <circle {...circle} />
          {/* Its round ends would leave a dot where there is no progress yet. */}
          {ring.fraction > 0 && (
            <circle {...circle} {...ringDash(ring.fraction, RADIUS)} className={ring.look || ''} />
          )}
        </svg>
        <span>{children}</span>
      </div>
      <b>{label}</b>
      <small>{details}</small>
    </div>
  );
}

export function StreakFlame({
  current,
  longest,
  freezes,
}: {
  current: number;
  longest: number;
  freezes: number;
}) {
  const { t } = useTranslation();
  return (
    <div className={styles.figure}>
      <div className={styles.streak}>
        <svg
          // A longer streak lets it flare up again.
          key={current}
          className={styles.flame}
          data-lit={current > 0 || undefined}
          viewBox="0 0 64 76"
          aria-hidden="true"
        >
          <path d="M34 3c3 13 20 20 20 42a22 22 0 0 1-44 0c0-9 4-16 9-21 1 6 4 10 7 11-1-12 2-25 8-32z" />
          <path d="M33 39c1 6 8 9 8 16a9 9 0 0 1-18 0c0-5 2-8 4-10 1 2 2 3 3 3 0-4 1-6 3-9z" />
        </svg>
        <b>{current}</b>
      </div>
      <b>{t('gamification.streak.label')}</b>
      <small>
        {t('gamification.streak.best', { days: longest })}
        {freezes > 0 && (
          <span>
            <Icon name="snowflake" />
            {freezes}
          </span>
        )}
      </small>
    </div>
  );
}
