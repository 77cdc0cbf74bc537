import { useEffect, useState } from 'react';
import { LANGUAGE_CODES } from '../../shared/choices';
import type { LanguageCode } from '../../shared/settings';
import type { TextKey } from '../../shared/translations';
import { type ActiveJob, isJobRunning, useActiveJobs } from '../data/activeJobsBus';
import { useStore } from '../data/createStore';
import {
  AUDIO_SOURCES,
  type AudioSource,
  type SessionPageJobs,
  type SessionPageState,
} from './page';
import { createSessionPage } from './sessionPage';
import { readSessionPref, resolveSource, writeSessionPref } from './sessionPrefs';

/** What the page shows of a session. One page shows one session for as long as it lives. */
export function useSessionArtifacts(
  sessionId: string,
  initialLang: LanguageCode,
  initialSource: AudioSource,
): SessionPageState {
  const [page] = useState(() =>
    createSessionPage(sessionId, {
      langChoice: readSessionPref(sessionId, 'transcribeLang', LANGUAGE_CODES, initialLang),
      sourceChoice: readSessionPref(sessionId, 'transcribeSource', AUDIO_SOURCES, initialSource),
    }),
  );
  useEffect(() => page.open(), [page]);
  const values = useStore(page.values);
  const { currentExtractionId, extractions, langChoice, sourceChoice } = values;
  const jobs = jobsOf(useActiveJobs(), sessionId, currentExtractionId);
  const { transcribing, summarizing } = jobs;
  const { change, readAgain } = page;

  const shown = extractions.find(({ id }) => id === currentExtractionId);
  const outputLang = shown?.outputLanguage ?? 'auto';
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reading begins with its own language
  useEffect(() => change({ outputLang }), [change, outputLang, currentExtractionId]);
  useEffect(() => {
    writeSessionPref(sessionId, 'transcribeLang', langChoice);
    writeSessionPref(sessionId, 'transcribeSource', sourceChoice);
  }, [sessionId, langChoice, sourceChoice]);

  useEffect(() => {
    if (transcribing) change({ transcribeError: null, liveText: '' });
  }, [transcribing, change]);
  useEffect(() => {
    if (!summarizing) return;
    change({ summaryError: null });
    // Whatever became of it, the file has the text that counts.
    return () => void readAgain();
  }, [summarizing, change, readAgain]);

  return {
    ...page,
    ...values,
    ...jobs,
    sourceChoice: resolveSource(sourceChoice, initialSource),
  };
}

function jobsOf(jobs: ActiveJob[], sessionId: string, extractionId: string): SessionPageJobs {
  const isRunning = (labelKey: TextKey, reading?: { extractionId: string }) =>
    isJobRunning(jobs, { sessionId, labelKey, ...reading });
  return {
    transcribing: isRunning('jobs.label.transcription'),
    summarizing: isRunning('jobs.label.summary', { extractionId }),
    extractingTasks: isRunning('jobs.label.tasks', { extractionId }),
    extractingDecisions: isRunning('jobs.label.decisions', { extractionId }),
  };
}
