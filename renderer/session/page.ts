import type { ReactNode, RefObject } from 'react';
import type { PersonWire } from '../../shared/contracts/directory';
import type {
  CarriedTask,
  DecisionWire,
  MentionItemWire,
  TaskItemWire,
} from '../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import type { ExtractionMetaWire } from '../../shared/records';
import type { Session } from '../../shared/session';
import type { TranscriptProgress } from '../../shared/sessionFiles';
import type { LanguageCode } from '../../shared/settings';
import type { PlayerApi } from '../player/playerApi';
import type { SaveState } from './delayedSave';

// What the page of a session hands to its parts: what it shows (`art`), what can be done (`actions`),
// and what several parts work out from both (`derived`).

/** The reading whose files lie in the session's own folder. Only this one can be edited. */
export const PRIMARY = 'primary';

/** Names a reading in a request: the primary one goes without a name. */
export function ofReading(extractionId: string): { extractionId?: string } {
  return extractionId === PRIMARY ? {} : { extractionId };
}

export const AUDIO_SOURCES = ['both', 'mic', 'system'] as const;
export type AudioSource = (typeof AUDIO_SOURCES)[number];
export type MediaKind = 'audio' | 'screenshots' | 'video';

export type TaskList = { items: TaskItemWire[] };
export type DecisionList = { items: DecisionWire[] };
export type MentionList = { items: MentionItemWire[] };

/** A second that the player was asked to go to. `v` counts the requests, so that the same second can be asked for twice. */
export interface SeekRequest {
  sec: number;
  v: number;
  play: boolean;
}

/** What can't be read: why. Nothing offers to make it anew, which would replace it. */
export type Unreadable = Partial<
  Record<'transcript' | 'summary' | 'tasks' | 'decisions' | 'notes', string | undefined>
>;

export interface SessionPageValues {
  transcript: TranscriptWire | null;
  /** Until then nobody knows whether there is one. */
  isTranscriptLoaded: boolean;
  progress: TranscriptProgress | null;
  /** Heard so far by the transcription that runs. */
  liveText: string;
  transcribeError: string | null;
  langChoice: LanguageCode;
  sourceChoice: AudioSource;

  /** Of the reading on show, like the tasks and decisions. */
  summary: string | null;
  /** What the language model has written so far of the next summary. */
  summaryStreaming: string;
  summaryError: string | null;
  summarySaving: SaveState;
  tasks: TaskList | null;
  tasksError: string | null;
  decisions: DecisionList | null;
  decisionsError: string | null;
  isReadingLoaded: boolean;
  unreadable: Unreadable;
  regeneratingAll: boolean;

  notesText: string;
  /** Until then nothing can be typed: it would replace what is stored. */
  areNotesLoaded: boolean;
  notesSaving: SaveState;
  mentions: MentionList | null;
  people: PersonWire[];
  /** Open tasks of other sessions in the same folder. */
  carryOver: CarriedTask[];

  extractions: ExtractionMetaWire[];
  /** Until then nobody knows through which lens the session is read. */
  areReadingsKnown: boolean;
  currentExtractionId: string;

  /** The language that the next text is written in; "auto" suits the meeting. */
  outputLang: string;
  /** The language that the texts are shown in; "original" is as they are stored. */
  viewLang: string;
  translating: boolean;
  translateError: string | null;
  tSummary: string | null;
  tTasks: TaskList | null;
  tDecisions: DecisionList | null;

  activeTab: 'overview' | 'edit';
  /** The player fills the page's width. */
  reviewExpanded: boolean;
  addOpen: boolean;
  moreMenuOpen: boolean;
  notesOpen: boolean;
  correctOpen: boolean;
  /** The word that the correction dialog begins with. */
  correctWord: string;
  seekFromOverview: SeekRequest | null;
  /** Why the last thing that was asked of the page as a whole came to nothing. */
  actionError: string | null;
}

/** What this window is working on, whoever asked for it: this page, or the run after a recording. */
export interface SessionPageJobs {
  transcribing: boolean;
  summarizing: boolean;
  extractingTasks: boolean;
  extractingDecisions: boolean;
}

/** Every value has a setter: `setTranscript`, `setTSummary`. They stay the same for as long as the page is there. */
export type SessionPageSetters = {
  [Name in keyof SessionPageValues as `set${Capitalize<Name>}`]: (
    value: SessionPageValues[Name],
  ) => void;
};

export interface SessionPageState
  extends Readonly<SessionPageValues>,
    Readonly<SessionPageJobs>,
    SessionPageSetters {
  /** The values at this moment, also for what ends after the page was left. */
  now(): Readonly<SessionPageValues>;
  seekTo(sec: number | undefined, options?: { play?: boolean }): void;
  /** Opens the correction of a misheard word; anything but a single word begins empty. */
  correctWordAt(word: string): void;
  /** These two show the text at once and store it a moment later. */
  editSummary(text: string): void;
  editNotes(text: string): void;
  /** Stores what was typed without waiting any longer. */
  saveEdits(): void;
  /** The same for the summary, before something else works with its file. */
  finishSummary(): Promise<void>;
  /** Reads the reading on show again, after a change of its tasks or decisions. */
  readAgain(): Promise<void>;
}

export interface SessionActions {
  /** False when nothing was transcribed: one runs already, the user thought better of it, or it failed. */
  transcribe(options?: {
    restart?: boolean;
    source?: AudioSource;
    isConfirmed?: boolean;
  }): Promise<boolean>;
  /** Asks before a transcript is lost to a new one. */
  confirmRestart(): Promise<boolean>;
  summarize(outputLanguage?: string): Promise<void>;
  extractTasks(outputLanguage?: string): Promise<void>;
  extractDecisions(outputLanguage?: string): Promise<void>;
  regenerateAll(artifactTypeIds: string[] | null, outputLanguage?: string): Promise<void>;
  selectViewLang(lang: string): Promise<void>;
  /** These two ask first. */
  onClickDelete(): Promise<void>;
  onClickDeleteType(kind: MediaKind): Promise<void>;
  dismissPersonMentions(personId: string): Promise<void>;
  refreshMentions(): Promise<void>;
  refreshAttach(): Promise<void>;
}

/** What the overview of a reading is given, whichever lens it was written through. */
export interface OverviewProps {
  session: Session;
  genLang: string | undefined;
  art: SessionPageState;
  actions: SessionActions;
  derived: DerivedSessionView;
  /** What the lens of the reading on show asks for; null when nobody knows. */
  activeArtifactTypeIds: string[] | null;
  playerApiRef: RefObject<PlayerApi | null>;
  onPlay: (sec: number) => void;
  /** What is done with the finished session, where that doesn't stand beside the player. */
  tools: ReactNode;
  /** The transcript. */
  children: ReactNode;
}

/** What brings a recording to its finished notes is given. */
export interface PipelineProps {
  session: Session;
  art: SessionPageState;
  actions: SessionActions;
  /** What the lens of the reading on show asks for; null when nobody knows. */
  artifactTypeIds: string[] | null;
  hasBothTracks: boolean;
}

export interface DerivedSessionView {
  canTranscribe: boolean;
  /** Recorded time, without pauses. */
  totalSec: number;
  /** The people of the directory whom the session's mentions link to. */
  headerPeople: PersonWire[];
  ownerPerson: PersonWire | undefined;
  /** The owner first, then the others, each once. */
  uniqHeaderPeople: PersonWire[];
  headerOrgProjects: MentionItemWire[];
  hasExportContent: boolean;
  hasMedia: boolean;
  /** The primary reading is shown as it is stored: its tasks and decisions can be ticked and changed. */
  canEdit: boolean;
}
