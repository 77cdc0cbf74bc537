import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { helperInstalled, runHelper } from './helperPrograms';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'helpers-'));
});
afterAll(async () => {
  delete process.env.ORBELO_WHISPER_CLI;
  await rm(folder, { recursive: true });
});

async function standIn(script: string) {
  const path = join(folder, 'program');
  await writeFile(path, `#!${process.execPath}\n${script}`);
  await chmod(path, 0o755);
  process.env.ORBELO_WHISPER_CLI = path;
}

test('lines arrive whole, arguments unread by any shell, secrets stay at home', async () => {
  process.env.ORBELO_SECRET = 'x';
  await standIn(`
    const bytes = Buffer.from('blå\\n' + process.argv[2] + '\\nlast');
    process.stdout.write(bytes.subarray(0, 3));
    setTimeout(() => {
      process.stdout.write(bytes.subarray(3));
      process.stderr.write(String(process.env.ORBELO_SECRET));
      process.exitCode = 3;
    }, 30);`);
  const lines: string[] = [];
  const result = await runHelper('whisper-cli', ['$(id); "a"'], {
    onStdoutLine: (line) => lines.push(line),
  });
  expect(lines).toEqual(['blå', '$(id); "a"', 'last']);
  expect(result).toEqual({ code: 3, signal: null, stderr: 'undefined' });
});

test('an abort ends the program; one that is missing fails', async () => {
  await standIn(`console.log('up'); setInterval(() => {}, 1000);`);
  expect(helperInstalled('whisper-cli')).toBe(true);
  const abort = new AbortController();
  const result = await runHelper('whisper-cli', [], {
    signal: abort.signal,
    onStdoutLine: () => abort.abort(),
  });
  expect(result).toMatchObject({ code: null, signal: 'SIGTERM' });

  process.env.ORBELO_WHISPER_CLI = join(folder, 'nothing');
  expect(helperInstalled('whisper-cli')).toBe(false);
  await expect(runHelper('whisper-cli', [])).rejects.toThrow('ENOENT');
});
