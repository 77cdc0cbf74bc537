import { createContext, useContext } from 'react';

/** A manual folder of the study space. */
export interface CourseRef {
  id: string;
  name: string;
}

export interface PipOptions {
  startSec?: number;
  /** Closing the player stops the recording that was started for it, and the other way round. */
  ownsRecording?: boolean;
  /** It stays where it is: its own picture is being recorded. */
  lockGeometry?: boolean;
  large?: boolean;
}

/** A player whose picture is recorded. */
export const RECORDED_PLAYER: PipOptions = { ownsRecording: true, lockGeometry: true, large: true };

export interface YoutubePip {
  /** With a course, the lecture can only go there. */
  openImportDialog(course?: CourseRef | null): void;
  /** Its lecture is being recorded; another would go into that recording, so none is opened. */
  isRecorded: boolean;
  /** Takes the place of a player that is open, and begins anew. */
  openPip(videoId: string, title: string, options?: PipOptions): void;
  closePip(): void;
}

export const YoutubePipContext = createContext<YoutubePip | null>(null);

/** The lecture player that floats above every page, and the dialog that brings a lecture in. */
export function useYoutubePip(): YoutubePip {
  const pip = useContext(YoutubePipContext);
  if (!pip) throw new Error('useYoutubePip used outside <YoutubePipProvider>');
  return pip;
}
