import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, chown, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { pdfOf } from './lecture';
import { startVirtualDisplay, type VirtualDisplay } from './virtualDisplay';

const run = promisify(execFile);
const OUT = fileURLToPath(new URL('../out', import.meta.url));
const built = (await readdir(OUT, { recursive: true }).catch(() => [])).filter((path) =>
  path.endsWith('.deb'),
);
/** An ordinary user, so that the walls around the windows are tried too. */
const USER = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {};

test.runIf(process.env.CI)('there is a package to try', () => expect(built).not.toEqual([]));

// Only those who ran `npm run package` have any.
describe.each(built)('%s', (path) => {
  let folder: string;
  let name: string;
  let display: VirtualDisplay;
  beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), 'orbelo-package-'));
    await run('dpkg-deb', ['--extract', join(OUT, path), folder]);
    await mkdir(join(folder, 'home'));
    name = (await readdir(join(folder, 'usr/lib')))[0]!;
    if (USER.uid) await chown(join(folder, 'home'), USER.uid, USER.gid);
    await chmod(folder, 0o755);
    display = await startVirtualDisplay();
  });
  afterAll(async () => {
    await display.stop();
    await rm(folder, { recursive: true, force: true, maxRetries: 10 });
  });

  test('shows its window', async () => {
    const program = spawn(join(folder, 'usr/bin', name), {
      ...USER,
      cwd: '/',
      stdio: ['ignore', 'ignore', 'pipe'],
      env: { PATH: process.env.PATH, HOME: join(folder, 'home'), DISPLAY: display.name },
    });
    const said = text(program.stderr);
    const ended = once(program, 'exit');
    const titles = async () =>
      (await run('xwininfo', ['-display', display.name, '-root', '-tree'])).stdout;
    const title = name === 'orbelo' ? 'Orbelo' : 'Orbelo Legal';
    await vi.waitFor(async () => expect(await titles()).toContain(`"${title}"`), 60_000);
    program.kill();
    expect(await ended).toEqual([0, null]);
    expect(await said).not.toMatch(/error|cannot|not found/i);
  });

  test('has a menu entry as desktops expect it', async () => {
    const entries = join(folder, 'usr/share/applications');
    const names = await readdir(entries);
    expect(names).toHaveLength(1);
    await run('desktop-file-validate', names, { cwd: entries });
  });

  /** In the program's folder, with the Node that came with it. */
  function evaluate(script: string, ...args: string[]) {
    const cwd = join(folder, 'usr/lib', name);
    return run(join(cwd, 'node'), ['--input-type=module', '--eval', script, ...args], { cwd });
  }

  test('has every module that is loaded later', async () => {
    const main = join(folder, 'usr/lib', name, 'dist/main');
    const files = await readdir(main, { recursive: true });
    const scripts = files.filter((file) => file.endsWith('.js'));
    const code = await Promise.all(scripts.map((file) => readFile(join(main, file), 'utf8')));
    const imports = code
      .join('\n')
      .matchAll(/^import .*?"([^"./][^"]*)";$|\bimport\("([^"./][^"]*)"\)/gm);
    const modules = new Set([...imports].map(([, first, later]) => first ?? later!));
    expect(modules).toContain('sharp');
    modules.delete('pdfjs-dist/legacy/build/pdf.mjs'); // needs what the next test's thread prepares
    await evaluate('for (const name of process.argv.slice(1)) await import(name)', ...modules);
  });

  test('reads a PDF file', async () => {
    const path = join(folder, 'lecture.pdf');
    await writeFile(path, pdfOf(['Mitochondria']));
    const { stdout } = await evaluate(
      `import { Worker } from 'node:worker_threads';
      const thread = new Worker('./dist/main/study-material.js', { execArgv: [] });
      thread.once('message', (answer) => {
        console.log(JSON.stringify(answer));
        process.exit();
      });
      thread.postMessage({ number: 1, name: 'pdfPages', args: process.argv.slice(1) });`,
      path,
    );
    expect(JSON.parse(stdout).answer.value.texts).toEqual(['Mitochondria']);
  });
});
