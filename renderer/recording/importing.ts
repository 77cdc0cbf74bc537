import type { LanguageCode } from '../../shared/settings';
import { invoke } from '../data/bridge';
import { createStore, useStore } from '../data/createStore';
import { readActiveSpace } from '../data/space';
import { runAfterStop } from './afterStop';
import type { AfterStopSteps } from './useRecordingControl';

/** A recording made elsewhere, before it is brought in. */
export interface ImportPrompt {
  filePath: string;
  title: string;
  /** As a date and time field has it: "2025-06-02T09:04". */
  startedLocal: string;
}

export interface ImportOptions {
  language: LanguageCode;
  steps: AfterStopSteps;
  /** `isAwaited` is false when the user has gone on to something else. */
  onImported: (sessionId: string, isAwaited: boolean) => void;
}

interface ImportState {
  /** Null with a failure: the chosen file can't be imported. */
  prompt: (ImportPrompt & { options: ImportOptions }) | null;
  /** Its dialog is closed while a long file is brought in. */
  isHidden: boolean;
  importing: boolean;
  failure: unknown;
}

const IDLE: ImportState = { prompt: null, isHidden: false, importing: false, failure: null };

/** It outlives the page that it began on: a long file takes its time. */
const state = createStore(IDLE);

export function useImport(): ImportState {
  return useStore(state);
}

/** Has the user choose a file, and asks for its title and date. */
export async function chooseImport(options: ImportOptions): Promise<void> {
  const { filePath } = await invoke('dialog:openMedia', {}).catch(() => ({ filePath: null }));
  if (!filePath || state.get().prompt) return;
  try {
    const { suggestedTitle, fileDate } = await invoke('session:probeMedia', { filePath });
    const date = new Date(fileDate ?? '');
    const startedLocal = toLocalInput(Number.isNaN(date.getTime()) ? new Date() : date);
    state.set({ ...IDLE, prompt: { filePath, title: suggestedTitle, startedLocal, options } });
  } catch (failure) {
    state.set({ ...IDLE, failure });
  }
}

export function changeImport(patch: Partial<ImportPrompt>): void {
  const { prompt } = state.get();
  if (prompt) state.set({ ...state.get(), prompt: { ...prompt, ...patch } });
}

/** An import that is under way goes on. */
export function closeImport(): void {
  state.set(state.get().importing ? { ...state.get(), isHidden: true } : IDLE);
}

/** Brings the file in, then has it transcribed and read. After a failure the dialog is there again. */
export async function confirmImport(): Promise<void> {
  const { prompt, importing } = state.get();
  if (!prompt || importing) return;
  const { filePath, title, startedLocal, options } = prompt;
  const { language, steps, onImported } = options;
  const started = new Date(startedLocal);
  state.set({ ...state.get(), importing: true, failure: null });
  try {
    const { id } = await invoke('session:importMedia', {
      filePath,
      space: readActiveSpace(),
      ...(title.trim() && { title: title.trim() }),
      ...(!Number.isNaN(started.getTime()) && { startedAt: started.toISOString() }),
      ...(language !== 'auto' && { language }),
    });
    const isAwaited = !state.get().isHidden;
    state.set(IDLE);
    onImported(id, isAwaited);
    runAfterStop(id, steps, language).catch((error) =>
      console.warn('[import] pipeline failed:', error),
    );
  } catch (failure) {
    state.set({ ...state.get(), importing: false, isHidden: false, failure });
  }
}

/** The local time, to the minute. */
export function toLocalInput(date: Date): string {
  const asUtc = new Date(date.getTime() - date.getTimezoneOffset() * 60_000);
  return asUtc.toISOString().slice(0, 'YYYY-MM-DDThh:mm'.length);
}
