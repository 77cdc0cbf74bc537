import { writeFile } from 'node:fs/promises';
import { SAMPLE_RATE, wavHeader } from '../../main/recording/sound/wav';
import tones from './tones.json';

/** One word and when it begins. */
export interface SpokenWord {
  word: string;
  atSec: number;
  /** So quiet that the recogniser gets stuck on it and repeats its last line; see `whisper-cli.mjs`. */
  quiet?: boolean;
}

const LOUD = 0.25;
const QUIET = 0.02;
const RAMP_SEC = 0.005;
const PAUSE_SEC = 0.2;

/**
 * Writes a WAV file in which `whisper-cli.mjs` hears these words. Every letter is a short chord of two
 * tones, about as fast as speech; a browser's noise suppression lets it through.
 */
export async function writeSpeech(
  path: string,
  words: SpokenWord[],
  lengthSec?: number,
): Promise<void> {
  const samples = speechSamples(words, lengthSec);
  await writeFile(path, Buffer.concat([wavHeader(samples.length), samples]));
}

/** The words of a sentence one after another. */
export function say(sentence: string, atSec: number): SpokenWord[] {
  let at = atSec;
  return sentence.split(' ').map((word) => {
    const spoken = { word, atSec: at };
    at += wordSec(word) + PAUSE_SEC;
    return spoken;
  });
}

/** 16-bit samples at 16 kHz, by default up to a second after the last word. */
export function speechSamples(
  words: SpokenWord[],
  lengthSec = 1 + Math.max(0, ...words.map(({ word, atSec }) => atSec + wordSec(word))),
): Buffer {
  const samples = new Int16Array(Math.round(lengthSec * SAMPLE_RATE));
  for (const { word, atSec, quiet } of words) {
    [...word.toLowerCase()].forEach((letter, index) => {
      const start = Math.round((atSec + (index * tones.letterMs) / 1000) * SAMPLE_RATE);
      addChord(samples, start, chordOf(letter), quiet ? QUIET : LOUD);
    });
  }
  return Buffer.from(samples.buffer);
}

function wordSec(word: string): number {
  return (word.length * tones.letterMs) / 1000;
}

function chordOf(letter: string): number[] {
  const number = tones.letters.indexOf(letter);
  if (number < 0) throw new Error(`no sound stands for "${letter}"`);
  const high = tones.highHz.length;
  return [tones.lowHz[Math.floor(number / high)]!, tones.highHz[number % high]!];
}

function addChord(samples: Int16Array, start: number, chord: number[], loudness: number): void {
  const length = (tones.toneMs / 1000) * SAMPLE_RATE;
  const ramp = RAMP_SEC * SAMPLE_RATE;
  for (let i = 0; i < length && start + i < samples.length; i++) {
    const edge = Math.min(1, i / ramp, (length - i) / ramp);
    const wave = chord.reduce((sum, hz) => sum + Math.sin((2 * Math.PI * hz * i) / SAMPLE_RATE), 0);
    samples[start + i] = 32767 * loudness * edge * wave;
  }
}
