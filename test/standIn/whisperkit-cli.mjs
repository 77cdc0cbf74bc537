#!/usr/bin/env node
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';

// Stands in for whisperkit-cli: fetches a "model" where the real program puts one, and hears what
// whisper-cli.mjs hears.

const option = (name) => {
  const at = process.argv.indexOf(name);
  return at < 0 ? undefined : process.argv[at + 1];
};
const audio = option('--audio-path');

if (option('--model')) {
  const family = { openai: 'openai_whisper', distil: 'distil-whisper_distil' };
  const id = `${family[option('--model-prefix')]}-${option('--model')}`;
  const models = join(option('--download-model-path'), 'models/argmaxinc/whisperkit-coreml');
  for (const part of ['AudioEncoder', 'MelSpectrogram', 'TextDecoder']) {
    const weights = join(models, id, `${part}.mlmodelc/weights`);
    mkdirSync(weights, { recursive: true });
    writeFileSync(join(weights, 'weight.bin'), Buffer.alloc(2000));
  }
} else {
  const heard = join(option('--report-path'), 'heard');
  const whisper = fileURLToPath(new URL('whisper-cli.mjs', import.meta.url));
  execFileSync(whisper, ['-f', audio, '-of', heard, '-l', option('--language') ?? 'auto']);
  const { result, transcription } = JSON.parse(readFileSync(`${heard}.json`, 'utf8'));
  const segments = transcription.map(({ offsets, text }) => {
    return { start: offsets.from / 1000, end: offsets.to / 1000, text };
  });
  const report = join(option('--report-path'), `${basename(audio).split('.')[0]}.json`);
  writeFileSync(report, JSON.stringify({ language: result.language, segments }));
}
