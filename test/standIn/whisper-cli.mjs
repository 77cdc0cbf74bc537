#!/usr/bin/env node
import { readFileSync, writeFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';

// Stands in for whisper-cli where no speech model can be had: same arguments, same output, and its
// words and times come from the sound alone (speech.ts makes such sound). Like the real program it
// gets stuck on quiet speech and repeats its last line, unless `-mc 0` makes it forget that line.
// A model file that begins with {"speed": 50} makes it work 50 times as fast as the sound plays.

const RATE = 16000;
const HEADER_BYTES = 44;
const STEP = RATE / 200;
const AUDIBLE = 0.004;
const QUIET = 0.06;
/** Words less than this apart are one line. */
const LINE_PAUSE_SEC = 0.6;

const tones = JSON.parse(readFileSync(new URL('tones.json', import.meta.url), 'utf8'));
const LETTER = (tones.letterMs / 1000) * RATE;
const TONE = (tones.toneMs / 1000) * RATE;
/** Half of the steady part of a tone. */
const HALF = (TONE * 4) / 10;
const waves = new Map();

const option = (name) => {
  const at = process.argv.indexOf(name);
  return at < 0 ? undefined : process.argv[at + 1];
};

const samples = readSamples(option('-f'));
const forgets = option('-mc') === '0';
const speed = readSpeed(option('-m'));
const startedMs = Date.now();
const transcription = [];
for (const line of linesOf(wordsIn(samples))) {
  const stuck = line.isQuiet && !forgets && transcription.length > 0;
  const text = stuck ? transcription.at(-1).text : ` ${line.words.join(' ')}`;
  const from = Math.round(line.startSec * 1000);
  const to = Math.round(line.endSec * 1000);
  await keepPace(line.endSec);
  transcription.push({ offsets: { from, to }, text });
  process.stdout.write(`[${clock(from)} --> ${clock(to)}]  ${text}\n`);
}
await keepPace(samples.length / RATE);
const language = option('-l') ?? 'auto';
const detected = transcription.some(({ text }) => /[æøå]/.test(text)) ? 'no' : 'en';
writeFileSync(
  `${option('-of')}.json`,
  JSON.stringify({
    result: { language: language === 'auto' ? detected : language },
    transcription,
  }),
);

function readSamples(path) {
  const file = readFileSync(path);
  if (file.readUInt32LE(24) !== RATE || file.readUInt16LE(22) !== 1) {
    console.error(`error: failed to read audio file '${path}'`);
    process.exit(0); // as the real program does
  }
  const length = Math.floor((file.length - HEADER_BYTES) / 2);
  return new Int16Array(file.buffer.slice(file.byteOffset + HEADER_BYTES), 0, length);
}

function readSpeed(path) {
  const [settings] = path ? (readFileSync(path, 'utf8').match(/^\{.*?\}/) ?? []) : [];
  return settings ? JSON.parse(settings).speed : undefined;
}

async function keepPace(soundSec) {
  if (speed) await delay(Math.max(0, startedMs + (soundSec / speed) * 1000 - Date.now()));
}

function* wordsIn(samples) {
  for (let at = 0; at + TONE <= samples.length; at += STEP) {
    if (loudness(samples, at, STEP) < AUDIBLE) continue;
    const letters = [];
    let next = at;
    for (; loudness(samples, next + TONE / 4, TONE / 2) >= AUDIBLE; next += LETTER) {
      next = loudestNear(samples, next);
      letters.push(letterAt(samples, next));
    }
    const endSec = (next - LETTER + TONE) / RATE;
    if (letters.length > 0 && letters.every(Boolean)) {
      const isQuiet = loudness(samples, at, TONE) < QUIET;
      yield { word: letters.join(''), startSec: at / RATE, endSec, isQuiet };
    }
    at = Math.max(at, next);
  }
}

function* linesOf(words) {
  let line = null;
  for (const { word, startSec, endSec, isQuiet } of words) {
    if (line && startSec - line.endSec < LINE_PAUSE_SEC && line.isQuiet === isQuiet) {
      line.words.push(word);
      line.endSec = endSec;
    } else {
      if (line) yield line;
      line = { words: [word], startSec, endSec, isQuiet };
    }
  }
  if (line) yield line;
}

/** A busy computer loses a few milliseconds of sound now and then, and the letters after them move. */
function loudestNear(samples, at) {
  const places = [0, -1, 1, -2, 2].map((steps) => at + steps * STEP);
  return places.reduce((best, place) =>
    loudness(samples, place, TONE) > 1.02 * loudness(samples, best, TONE) ? place : best,
  );
}

/** Undefined for a sound that isn't mostly one low and one high tone. */
function letterAt(samples, start) {
  const from = start + TONE / 10;
  const strongest = (pitches) => {
    const powers = pitches.map(
      (hz) => (power(samples, from, hz) + power(samples, from + HALF, hz)) / 2,
    );
    const best = Math.max(...powers);
    return { index: powers.indexOf(best), power: best };
  };
  const low = strongest(tones.lowHz);
  const high = strongest(tones.highHz);
  const whole = loudness(samples, from, 2 * HALF) ** 2;
  if (low.power + high.power < whole / 2 || Math.min(low.power, high.power) < whole / 50) return;
  return tones.letters[low.index * tones.highHz.length + high.index];
}

function loudness(samples, from, length) {
  let sum = 0;
  for (let i = from; i < from + length; i++) sum += ((samples[i] ?? 0) / 32768) ** 2;
  return Math.sqrt(sum / length);
}

/** The mean square of the part of a sound that has this pitch. */
function power(samples, from, hz) {
  const { sines, cosines } = waveOf(hz);
  let sine = 0;
  let cosine = 0;
  for (let i = 0; i < sines.length; i++) {
    const sample = samples[from + i] ?? 0;
    sine += sample * sines[i];
    cosine += sample * cosines[i];
  }
  return (2 * (sine ** 2 + cosine ** 2)) / (32768 * sines.length) ** 2;
}

function waveOf(hz) {
  let wave = waves.get(hz);
  if (!wave) {
    const angles = Float64Array.from({ length: HALF }, (_, i) => (2 * Math.PI * hz * i) / RATE);
    wave = { sines: angles.map(Math.sin), cosines: angles.map(Math.cos) };
    waves.set(hz, wave);
  }
  return wave;
}

function clock(ms) {
  return new Date(ms).toISOString().slice(11, 23);
}
