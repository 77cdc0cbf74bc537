import { useEffect, useState } from 'react';
import type { EventPayload } from '../../shared/events';
import { subscribe } from '../data/bridge';
import type { Eta } from './EtaBar';

type Kind = EventPayload<'ai:jobEstimate'>['kind'];
interface Estimate extends Omit<Eta, 'pct'> {
  startedAt: number;
}

const REDRAW_MS = 250;
/** The estimate may be short; the job's end takes the bar away. */
const FARTHEST = 0.9;

/** How far the page's jobs are, by the time that such jobs take. */
export function useEtaProgress(
  sessionId: string,
  busy: Record<Kind, boolean>,
): Record<Kind, Eta | null> {
  const [estimates, setEstimates] = useState<Partial<Record<Kind, Estimate>>>({});
  const [now, setNow] = useState(Date.now);
  useEffect(
    () =>
      subscribe('ai:jobEstimate', ({ kind, estimateMs, confident, ...job }) => {
        if (job.sessionId !== sessionId) return;
        const startedAt = Date.now();
        setNow(startedAt);
        setEstimates((known) => ({ ...known, [kind]: { estimateMs, confident, startedAt } }));
      }),
    [sessionId],
  );

  const { summary, tasks, decisions } = busy;
  const isBusy = summary || tasks || decisions;
  useEffect(() => {
    // What a job left behind says nothing about the next.
    setEstimates((known) => ({
      ...(summary && { summary: known.summary }),
      ...(tasks && { tasks: known.tasks }),
      ...(decisions && { decisions: known.decisions }),
    }));
  }, [summary, tasks, decisions]);
  useEffect(() => {
    if (!isBusy) return;
    const timer = setInterval(() => setNow(Date.now()), REDRAW_MS);
    return () => clearInterval(timer);
  }, [isBusy]);

  const progressOf = (kind: Kind): Eta | null => {
    const estimate = estimates[kind];
    if (!estimate || !busy[kind]) return null;
    const { startedAt, ...rest } = estimate;
    return { ...rest, pct: Math.min(FARTHEST, (now - startedAt) / estimate.estimateMs) };
  };
  return {
    summary: progressOf('summary'),
    tasks: progressOf('tasks'),
    decisions: progressOf('decisions'),
  };
}
