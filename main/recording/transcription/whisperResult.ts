import type { Recognised } from './recogniser';
import { languageOf } from './speechProgram';

interface ResultFile {
  result?: { language?: string };
  transcription?: { offsets?: { from?: number; to?: number }; text?: string }[];
}

/**
 * What the program has written with `-oj`. Null when it can't be parsed: odd texts stand there as they are.
 */
export function parseResult(text: string): Recognised | null {
  let file: ResultFile;
  try {
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what breaks the JSON.
    file = JSON.parse(text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f]/g, ' '));
  } catch {
    return null;
  }
  return {
    language: languageOf(file.result?.language),
    segments: (file.transcription ?? []).map(({ offsets, text = '' }) => ({
      startSec: (offsets?.from ?? 0) / 1000,
      endSec: (offsets?.to ?? 0) / 1000,
      text: text.trim(),
    })),
  };
}
