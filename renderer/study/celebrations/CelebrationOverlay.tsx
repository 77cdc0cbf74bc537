import { useEffect, useState } from 'react';
import { subscribe } from '../../data/bridge';
import { lazily } from '../../ui/lazily';
import { celebrate, NOTHING_YET } from './celebrations';

const XpToast = lazily(async () => (await import('./Feedback')).XpToast);
const ComboBanner = lazily(async () => (await import('./Feedback')).ComboBanner);
const Confetti = lazily(async () => (await import('./Confetti')).Confetti);
const LevelUpModal = lazily(async () => (await import('./LevelUpModal')).LevelUpModal);

const FEEDBACK_MS = 1700;
const GOAL_MS = 1600;

/** Stands once in the window, and answers to what was earned whatever page is open. */
export function CelebrationOverlay() {
  const [{ feedback, queue, goals }, setCelebrating] = useState(NOTHING_YET);
  useEffect(
    () =>
      subscribe('gamification:event', (delta) => setCelebrating((now) => celebrate(now, delta))),
    [],
  );
  const { token, xp, combo } = feedback;
  const isFeedbackOver = useIsOver(token, FEEDBACK_MS);
  const isGoalOver = useIsOver(goals, GOAL_MS);
  const [moment] = queue;
  return (
    <>
      {!isGoalOver && <Confetti key={`goal ${goals}`} count={60} />}
      {!isFeedbackOver && combo !== null && <ComboBanner key={`combo ${token}`} combo={combo} />}
      {!isFeedbackOver && xp !== null && <XpToast key={`xp ${token}`} xp={xp} />}
      {moment && (
        <LevelUpModal
          item={moment}
          onDismiss={() =>
            setCelebrating((now) => ({
              ...now,
              queue: now.queue.filter((waiting) => waiting !== moment),
            }))
          }
        />
      )}
    </>
  );
}

/** True again some time after the count has last risen. */
function useIsOver(count: number, ms: number): boolean {
  const [over, setOver] = useState(0);
  useEffect(() => {
    const timer = setTimeout(() => setOver(count), ms);
    return () => clearTimeout(timer);
  }, [count, ms]);
  return over === count;
}
