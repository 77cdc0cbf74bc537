import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import ts from 'typescript';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startHelperProcess } from './helperProcess';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-helper-'));
});
afterAll(() => rm(folder, { recursive: true }));

async function script(name: string, text: string): Promise<string> {
  await writeFile(join(folder, name), text);
  return join(folder, name);
}

test('messages sent before the helper listens arrive, in order, and its end is told', async () => {
  const helper = startHelperProcess(
    await script(
      'echo.mjs',
      `await new Promise((resolve) => setTimeout(resolve, 100));
       process.on('message', (m) => (m === 'end' ? process.exit(3) : process.send({ heard: m })));`,
    ),
    'orbelo-echo',
  );
  const heard: unknown[] = [];
  helper.on('message', (message) => heard.push(message));
  const ended = new Promise((resolve) => helper.on('exit', resolve));
  for (const message of [1, { text: 'æ' }, 'end']) helper.postMessage(message);
  expect(await ended).toBe(3);
  expect(heard).toEqual([{ heard: 1 }, { heard: { text: 'æ' } }]);
  helper.postMessage('nobody hears this');
});

test('a helper does not outlive a killed main process', async () => {
  const helper = await script('busy.mjs', 'process.send(process.pid); setInterval(() => {}, 50);');
  const source = await readFile(new URL('./helperProcess.ts', import.meta.url), 'utf8');
  const { outputText } = ts.transpileModule(source, {
    compilerOptions: { module: ts.ModuleKind.ESNext, target: ts.ScriptTarget.ES2022 },
  });
  const main = spawn(process.execPath, [
    await script(
      'main.mjs',
      `${outputText}
       startHelperProcess(${JSON.stringify(helper)}, 'orbelo-busy').on('message', (pid) => process.stdout.write(String(pid)));`,
    ),
  ]);
  const pid = Number(String((await once(main.stdout, 'data'))[0]));
  expect(process.kill(pid, 0)).toBe(true);
  main.kill('SIGKILL');
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow(), 10_000);
});
