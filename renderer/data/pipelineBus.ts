import type { Space } from '../../shared/session';
import { createStore, useStore } from './createStore';
import { newRunId } from './runId';

const DONE_SHOWN_MS = 2200;

export interface PipelineState {
  runId: string | null;
  sessionId: string | null;
  sessionTitle: string | null;
  space: Space | null;
  status: 'idle' | 'running' | 'done' | 'error';
  total: number;
  /** The current phase, or the failed one, counted from 0. */
  index: number;
  label: string;
  /** One for each phase; null for a phase that has no name yet. */
  phaseLabels: (string | null)[];
  error: string | null;
  /** Nobody waits for it: it must not come between the user and their work. */
  isQuiet: boolean;
}

const IDLE: PipelineState = {
  runId: null,
  sessionId: null,
  sessionTitle: null,
  space: null,
  status: 'idle',
  total: 0,
  index: 0,
  label: '',
  phaseLabels: [],
  error: null,
  isQuiet: false,
};

const run = createStore(IDLE);

export function usePipelineRun(): PipelineState {
  return useStore(run);
}

/** The one pipeline run this window shows. A new run takes the place of the one shown before. */
export const pipelineBus = {
  get: run.get,

  start(
    sessionId: string,
    total: number,
    sessionTitle: string | null = null,
    phaseLabels?: (string | null)[],
    space: Space | null = null,
    isQuiet = false,
  ): void {
    const labels =
      phaseLabels?.length === total ? [...phaseLabels] : new Array<null>(total).fill(null);
    change({
      runId: newRunId(),
      sessionId,
      sessionTitle,
      space,
      status: 'running',
      total,
      index: 0,
      label: labels[0] ?? '',
      phaseLabels: labels,
      error: null,
      isQuiet,
    });
  },

  step(index: number, label: string): void {
    const { phaseLabels, total } = run.get();
    const labels = [...phaseLabels];
    while (labels.length < index) labels.push(null);
    labels[index] = label;
    change({
      status: 'running',
      index,
      label,
      phaseLabels: labels,
      total: Math.max(total, index + 1),
    });
  },

  fail(error: string, atIndex: number = run.get().index): void {
    change({ status: 'error', error, index: atIndex });
  },

  finish(): void {
    change({ status: 'done' });
    setTimeout(() => {
      if (run.get().status === 'done') change(IDLE);
    }, DONE_SHOWN_MS);
  },

  /** For a run that the user stopped, which is neither done nor failed. */
  reset(): void {
    change(IDLE);
  },

  subscribe(listener: (state: PipelineState) => void): () => void {
    listener(run.get());
    return run.subscribe(listener);
  },
};

function change(changed: Partial<PipelineState>): void {
  run.set({ ...run.get(), ...changed });
}
