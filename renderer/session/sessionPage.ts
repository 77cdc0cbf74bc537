import { messageOf } from '../../shared/messageOf';
import { invoke, subscribe } from '../data/bridge';
import { createStore } from '../data/createStore';
import { createReader } from '../data/reader';
import { oneSession } from '../data/sessionsBus';
import { createDelayedSave } from './delayedSave';
import { isSame } from './isSame';
import {
  ofReading,
  PRIMARY,
  type SessionPageSetters,
  type SessionPageValues,
  type Unreadable,
} from './page';
import { followSummary, isSummaryWritten } from './summaryStream';

/** What belongs to the reading on show, before anything of it has been read. */
const NO_READING = {
  isReadingLoaded: false,
  summary: null,
  summaryStreaming: '',
  summaryError: null,
  summarySaving: 'idle',
  tasks: null,
  tasksError: null,
  decisions: null,
  decisionsError: null,
  viewLang: 'original',
  translateError: null,
  tSummary: null,
  tTasks: null,
  tDecisions: null,
} satisfies Partial<SessionPageValues>;

const START: Omit<SessionPageValues, 'langChoice' | 'sourceChoice'> = {
  ...NO_READING,
  isTranscriptLoaded: false,
  transcript: null,
  progress: null,
  liveText: '',
  transcribeError: null,
  unreadable: {},
  regeneratingAll: false,
  notesText: '',
  areNotesLoaded: false,
  notesSaving: 'idle',
  mentions: null,
  people: [],
  carryOver: [],
  extractions: [],
  areReadingsKnown: false,
  currentExtractionId: PRIMARY,
  outputLang: 'auto',
  translating: false,
  activeTab: 'overview',
  reviewExpanded: false,
  addOpen: false,
  moreMenuOpen: false,
  notesOpen: false,
  correctOpen: false,
  correctWord: '',
  seekFromOverview: null,
  actionError: null,
};

/** The values that a page shows of its session, with all that changes them. */
export function createSessionPage(
  sessionId: string,
  chosen: Pick<SessionPageValues, 'langChoice' | 'sourceChoice'>,
) {
  const values = createStore<SessionPageValues>({ ...START, ...chosen });
  const { get: current } = values;
  const change = (changes: Partial<SessionPageValues>) => values.set({ ...current(), ...changes });

  const summaryEdits = createDelayedSave(
    (text) => invoke('summary:update', { sessionId, text }),
    (summarySaving) => change({ summarySaving }),
  );
  const notesEdits = createDelayedSave(
    (text) => invoke('notes:set', { sessionId, text }),
    (notesSaving) => change({ notesSaving }),
  );

  /** What was read again and is the same stays the same object, and nobody draws it again. */
  const show = (read: Partial<SessionPageValues>) => {
    const known: Record<string, unknown> = { ...current() };
    const news = Object.entries(read).filter(([name, value]) => !isSame(value, known[name]));
    if (news.length > 0) change(Object.fromEntries(news));
  };
  const showReadable = (what: Unreadable) =>
    show({ unreadable: { ...current().unreadable, ...what } });

  const transcript = createReader(
    () => invoke('transcription:get', { sessionId }),
    ({ transcript }) => {
      show({ transcript, isTranscriptLoaded: true });
      showReadable({ transcript: undefined });
    },
    (reason) => {
      show({ isTranscriptLoaded: true });
      showReadable({ transcript: messageOf(reason) });
    },
  );
  const reading = createReader(
    () => readReading(sessionId, current().currentExtractionId),
    ({ extractionId, unreadable, summary, tasks, decisions }) => {
      // Another reading was chosen meanwhile, and is read next.
      if (extractionId !== current().currentExtractionId) return;
      // Only the primary reading is edited, and what was typed is newer than its file.
      const typed = extractionId === PRIMARY ? summaryEdits.unsaved() : null;
      show({ isReadingLoaded: true, summary: typed ?? summary, tasks, decisions });
      showReadable(unreadable);
      // What was written is in the file now, or came to nothing.
      if (!isSummaryWritten(sessionId, extractionId)) show({ summaryStreaming: '' });
    },
  );
  const readers = [
    createReader(() => readMentions(sessionId), show),
    createReader(() => invoke('people:list', {}), show),
    createReader(
      () => invoke('extractions:list', { sessionId }),
      ({ extractions }) => show({ extractions, areReadingsKnown: true }),
      () => show({ areReadingsKnown: true }),
    ),
    createReader(
      () => invoke('tasks:carryOver', { sessionId }),
      ({ items }) => show({ carryOver: items }),
    ),
    createReader(
      () => invoke('notes:get', { sessionId }),
      ({ text }) => {
        show({ notesText: notesEdits.unsaved() ?? text, areNotesLoaded: true });
        showReadable({ notes: undefined });
      },
      (reason) => showReadable({ notes: messageOf(reason) }),
    ),
  ];
  const readAll = () => {
    // What is read first comes first: hours of transcript would hold up everything behind them.
    void reading.read().then(transcript.read);
    for (const reader of readers) void reader.read();
  };

  const saveEdits = () => {
    void summaryEdits.flush();
    void notesEdits.flush();
  };

  return {
    values,
    now: current,
    change,

    /** Reads everything and keeps it up to date. Returns the way to stop, which saves what waits. */
    open(): () => void {
      readAll();
      window.addEventListener('pagehide', saveEdits);
      const stops = [
        oneSession(sessionId)(readAll),
        followSummary(({ extractionId, text, ...written }) => {
          if (written.sessionId !== sessionId) return;
          if (extractionId === current().currentExtractionId) change({ summaryStreaming: text });
        }),
        subscribe('transcription:progress', (event) => {
          if (event.sessionId !== sessionId) return;
          const { doneSec, totalSec, segment, finished, error } = event;
          if (error) return change({ transcribeError: error, progress: null });
          if (finished) {
            change({ progress: null, liveText: '' });
            return void transcript.read();
          }
          const heard = [current().liveText, segment?.text.trim()].filter(Boolean).join(' ');
          change({ progress: { doneSec, totalSec }, liveText: heard });
        }),
        () => window.removeEventListener('pagehide', saveEdits),
        ...[transcript, reading, ...readers].map((reader) => reader.stop),
      ];
      return () => {
        saveEdits();
        for (const stop of stops) stop();
      };
    },

    ...settersOf(change),

    /** Nothing of the last reading is left when another one shows. */
    setCurrentExtractionId(currentExtractionId: string) {
      if (currentExtractionId === current().currentExtractionId) return;
      void summaryEdits.flush();
      change({ ...NO_READING, currentExtractionId });
      void reading.read();
    },
    editSummary(text: string) {
      change({ summary: text });
      summaryEdits.change(text);
    },
    editNotes(text: string) {
      change({ notesText: text });
      notesEdits.change(text);
    },
    saveEdits,
    async finishSummary() {
      await summaryEdits.flush();
      summaryEdits.forget();
    },
    readAgain: reading.read,

    seekTo(sec: number | undefined, { play = false } = {}) {
      if (sec === undefined || !Number.isFinite(sec)) return;
      change({ seekFromOverview: { sec, v: (current().seekFromOverview?.v ?? 0) + 1, play } });
    },
    correctWordAt(word: string) {
      // The correction works on the stored texts.
      void summaryEdits.flush();
      change({ correctWord: /^\S+$/.test(word) ? word : '', correctOpen: true });
    },
  };
}

/** The texts of a reading, all at once so that they appear at once. */
async function readReading(sessionId: string, extractionId: string) {
  const reading = { sessionId, ...ofReading(extractionId) };
  const [summary, tasks, decisions] = await Promise.allSettled([
    invoke('summary:get', reading),
    invoke('tasks:get', reading),
    invoke('decisions:get', reading),
  ]);
  return {
    extractionId,
    summary: answerOf(summary)?.text ?? null,
    tasks: answerOf(tasks)?.tasks ?? null,
    decisions: answerOf(decisions)?.decisions ?? null,
    unreadable: {
      summary: reasonOf(summary),
      tasks: reasonOf(tasks),
      decisions: reasonOf(decisions),
    },
  };
}

/** A session without mentions begins with those whom its tasks name. */
async function readMentions(sessionId: string): Promise<Pick<SessionPageValues, 'mentions'>> {
  const { mentions } = await invoke('mentions:get', { sessionId });
  if (mentions) return { mentions };
  const { items } = await invoke('mentions:seedFromExtracts', { sessionId });
  return { mentions: items.length > 0 ? { items } : null };
}

function answerOf<T>(result: PromiseSettledResult<T>): T | undefined {
  return result.status === 'fulfilled' ? result.value : undefined;
}

function reasonOf(result: PromiseSettledResult<unknown>): string | undefined {
  return result.status === 'rejected' ? messageOf(result.reason) : undefined;
}

function settersOf(change: (changes: Partial<SessionPageValues>) => void): SessionPageSetters {
  const names = [...Object.keys(START), 'langChoice', 'sourceChoice'];
  const setters = names.map((name) => [
    `set${name.charAt(0).toUpperCase()}${name.slice(1)}`,
    (value: unknown) => change({ [name]: value }),
  ]);
  return Object.fromEntries(setters);
}
