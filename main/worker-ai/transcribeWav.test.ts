import { chmod, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { transcribeWav } from './transcribeWav';

const folder = process.env.ORBELO_USER_DATA!;
const program = join(folder, 'whisper-cli');

/** Crashes on the graphics card; the sound's name tells it to fail. */
beforeAll(async () => {
  const script = `#!${process.execPath}
    const { appendFileSync, writeFileSync } = require('node:fs');
    const args = process.argv.slice(2);
    const valueOf = (name) => args[args.indexOf(name) + 1];
    appendFileSync(valueOf('-m'), args.includes('-ng') ? 'cpu ' : 'gpu ');
    if (valueOf('-f') === 'bad.wav') process.exit(1);
    if (!args.includes('-ng')) process.kill(process.pid, 'SIGSEGV');
    const text = ' ' + valueOf('-l') + ' ' + valueOf('-t') + ' ';
    const transcription = [{ offsets: { from: 1500, to: 4200 }, text }];
    writeFileSync(valueOf('-of') + '.json', JSON.stringify({ transcription }));`;
  await writeFile(program, script);
  await chmod(program, 0o755);
});

test.each([
  { given: 'a crash', wav: 'good.wav', noGpu: '', runs: 'gpu cpu ' },
  { given: 'an ordinary failure', wav: 'bad.wav', noGpu: 'YES', runs: 'gpu ' },
  { given: 'a graphics card that is not to be used', wav: 'good.wav', noGpu: 'yes', runs: 'cpu ' },
])('after $given it ran on: $runs', async ({ given, wav, noGpu, runs }) => {
  vi.stubEnv('ORBELO_WHISPER_NO_GPU', noGpu);
  const modelPath = join(folder, given);
  const request = { binaryPath: program, modelPath, wavPath: wav, threads: 3 };
  const result = transcribeWav(request, new AbortController().signal);
  if (wav === 'bad.wav') {
    await expect(result).rejects.toThrow('whisper-cli exited code=1 signal=null');
  } else {
    expect(await result).toEqual({
      language: 'unknown',
      segments: [{ startSec: 1.5, endSec: 4.2, text: 'auto 3' }],
    });
  }
  expect(await readFile(modelPath, 'utf8')).toBe(runs);
});
