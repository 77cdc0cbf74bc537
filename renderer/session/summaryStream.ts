import { type ActiveJob, activeJobsBus, isJobRunning } from '../data/activeJobsBus';
import { subscribe } from '../data/bridge';
import { createStore } from '../data/createStore';
import { PRIMARY } from './page';

interface Written {
  sessionId: string;
  extractionId: string;
  text: string;
}

/** The summary that the language model is writing. It writes one at a time. */
const written = createStore<Written | null>(null);
let isListening = false;

/** Hears of what is being written, from its first word also when the page opens late. */
export function followSummary(listener: (written: Written) => void): () => void {
  if (!isListening) listen();
  const tell = (now: Written | null) => now && listener(now);
  tell(written.get());
  return written.subscribe(tell);
}

export function isSummaryWritten(sessionId: string, extractionId: string): boolean {
  const now = written.get();
  return now?.sessionId === sessionId && now.extractionId === extractionId;
}

/** Goes on without a page, for as long as the window is there. */
function listen(): void {
  isListening = true;
  subscribe('ai:streamDelta', ({ kind, sessionId, extractionId = PRIMARY, delta, restart }) => {
    if (kind !== 'summary') return;
    const goesOn = !restart && isSummaryWritten(sessionId, extractionId);
    const sofar = goesOn ? written.get()?.text : '';
    written.set({ sessionId, extractionId, text: sofar + delta });
  });
  activeJobsBus.subscribe((jobs) => {
    const now = written.get();
    if (now && !isWriting(jobs, now)) written.set(null);
  });
}

/** A summary is written alone, or with the other parts of a reading. */
function isWriting(jobs: ActiveJob[], { sessionId, extractionId }: Written): boolean {
  return (['jobs.label.summary', 'jobs.label.artifact'] as const).some((labelKey) =>
    isJobRunning(jobs, { sessionId, extractionId, labelKey }),
  );
}
