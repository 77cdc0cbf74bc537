import { useEffect, useState } from 'react';
import { useStore } from '../../data/createStore';
import { createQuizRun, type QuizRun, type QuizRunOptions, type QuizRunState } from './quizRun';

/** Begins a quiz when it is first shown, which lives as long as its component. */
export function useQuizEngine(options: QuizRunOptions): { run: QuizRun; state: QuizRunState } {
  const [run] = useState(() => createQuizRun(options));
  useEffect(() => run.start(), [run]);
  return { run, state: useStore(run) };
}
