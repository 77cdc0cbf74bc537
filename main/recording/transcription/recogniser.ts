import type { LanguageCode, TranscriptionBackend } from '../../../shared/settings';
import { DEFAULT_WHISPERKIT_MODEL } from '../../../shared/speechModels';
import { getSettings } from '../../core/settings';
import { whisperCppRecogniser } from './whisperCpp';
import { whisperkitRecogniser } from './whisperkit';

/** A piece of recognised speech, in seconds of the file it was recognised in. */
export interface Segment {
  startSec: number;
  endSec: number;
  text: string;
}

/** In whole milliseconds, as the recognisers count. */
export function later({ startSec, endSec, text }: Segment, bySec: number): Segment {
  const shifted = (sec: number) => Math.round((sec + bySec) * 1000) / 1000;
  return { startSec: shifted(startSec), endSec: shifted(endSec), text };
}

export interface RecogniseRequest {
  /** 16 kHz, mono, 16-bit. */
  wavPath: string;
  language: LanguageCode;
  /** Decodes every stretch without the text before it, on which a recogniser can get stuck. */
  fresh?: boolean;
  /** Leaves most of the computer to a recording that runs. */
  lowPriority?: boolean;
  signal: AbortSignal;
  onSegment?: (segment: Segment) => void;
  /** The segments reported so far are void: the file is recognised from its start again. */
  onRestart?: () => void;
}

export interface Recognised {
  /** As the recogniser names it; "unknown" without any speech. */
  language: string;
  segments: Segment[];
}

export interface Recogniser {
  engine: TranscriptionBackend;
  model: string;
  recognise(request: RecogniseRequest): Promise<Recognised>;
}

/** The one of the settings, ready to work; says what is missing when it isn't. */
export async function chooseRecogniser(): Promise<Recogniser> {
  const { transcriptionBackend, whisperModel, whisperkitModel } = await getSettings();
  if (transcriptionBackend === 'whisperkit')
    return whisperkitRecogniser(whisperkitModel ?? DEFAULT_WHISPERKIT_MODEL);
  return whisperCppRecogniser(whisperModel);
}
