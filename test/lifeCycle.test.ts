import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  cp,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  readlink,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { startApp } from './app';
import { hasVirtualDisplay, startVirtualDisplay, type VirtualDisplay } from './virtualDisplay';

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-life-'));
});
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }));

test('the page speaks on standard error, and its storage survives a restart', async () => {
  const userData = join(folder, 'restarted');
  const first = await startApp({ userData });
  await first.window.evaluate(
    "localStorage.setItem('orbelo.kept', 'yes'); console.warn('mind', { the: 'gap' });",
  );
  await vi.waitFor(() =>
    expect(first.log()).toMatch(/^\[renderer warning\] mind {the: gap} {2}\(.*:\d+\)$/m),
  );
  await first.stop();
  // As after a crash, on a computer that has got another name since.
  await symlink('former-name-123', join(userData, 'browser/SingletonLock'));

  const second = await startApp({ userData });
  expect(await second.window.evaluate("localStorage.getItem('orbelo.kept')")).toBe('yes');
  await second.stop();
});

describe.runIf(process.platform === 'linux')('nothing stays behind', () => {
  test.each([
    [
      'its main process was killed',
      async (app: Awaited<ReturnType<typeof startApp>>) => void app.main.kill('SIGKILL'),
    ],
    ['its window was closed', async (app: Awaited<ReturnType<typeof startApp>>) => app.stop()],
  ])('after %s', async (_, end) => {
    const userData = join(folder, 'ended');
    const app = await startApp({ userData });
    expect(await processesWith(userData)).not.toEqual([]);
    await end(app);
    await vi.waitFor(async () => expect(await processesWith(userData)).toEqual([]), 10_000);
  });
});

/** Processes whose command line or environment names the folder: all that this start has started. */
async function processesWith(text: string): Promise<string[]> {
  const ids = (await readdir('/proc')).filter(
    (name) => /^\d+$/.test(name) && name !== String(process.pid),
  );
  const found = await Promise.all(
    ids.map(async (id) => {
      const files = [`/proc/${id}/cmdline`, `/proc/${id}/environ`];
      const texts = await Promise.all(files.map((file) => readFile(file, 'utf8').catch(() => '')));
      return texts.some((content) => content.includes(text)) ? [id] : [];
    }),
  );
  return found.flat();
}

/** Where any process of this start waits for connections. */
async function openPorts(text: string): Promise<string[]> {
  const LISTENING = '0A';
  const tables = await Promise.all(
    ['/proc/net/tcp', '/proc/net/tcp6'].map((path) => readFile(path, 'utf8').catch(() => '')),
  );
  const sockets = tables
    .flatMap((table) => table.trim().split('\n').slice(1))
    .flatMap((line) => {
      const [, address, , state, , , , , , inode] = line.trim().split(/\s+/);
      return state === LISTENING ? [{ address: address!, link: `socket:[${inode}]` }] : [];
    });
  const links = await Promise.all(
    (await processesWith(text)).map(async (id) => {
      const files = await readdir(`/proc/${id}/fd`).catch(() => []);
      return Promise.all(files.map((file) => readlink(`/proc/${id}/fd/${file}`).catch(() => '')));
    }),
  );
  return sockets.filter(({ link }) => links.flat().includes(link)).map(({ address }) => address);
}

describe.skipIf(!hasVirtualDisplay)('a packaged build (needs Xvfb)', () => {
  const program = () => join(folder, 'program');
  const userData = () => join(folder, 'Orbelo');
  let display: VirtualDisplay;

  beforeAll(async () => {
    display = await startVirtualDisplay();
    const root = fileURLToPath(new URL('..', import.meta.url));
    await cp(join(root, 'dist'), join(program(), 'dist'), { recursive: true });
    await cp(join(root, 'package.json'), join(program(), 'package.json'));
    await symlink(join(root, 'node_modules'), join(program(), 'node_modules'));
    await writeFile(join(program(), 'packaged'), '');
  });
  afterAll(() => display.stop());

  function start({ args = [], env = {} }: { args?: string[]; env?: NodeJS.ProcessEnv } = {}) {
    const main = spawn(process.execPath, [join(program(), 'dist/main/index.js'), ...args], {
      stdio: ['ignore', 'ignore', 'pipe'],
      env: {
        ...process.env,
        DISPLAY: display.name,
        XDG_CONFIG_HOME: folder,
        ORBELO_USER_DATA: join(folder, 'ignored'),
        ORBELO_HEADLESS: '1',
        ...env,
      },
    });
    return { main, ended: once(main, 'exit'), said: text(main.stderr) };
  }

  test('runs once, takes no setting from outside, and keeps its folder to itself', async () => {
    await mkdir(userData(), { mode: 0o755 });
    const first = start();
    await vi.waitFor(async () => expect(await readdir(userData())).toContain('browser'), 20_000);
    const second = start({ args: ['lesson.brivana'] });
    expect(await second.ended).toEqual([0, null]);
    expect(await readdir(join(userData(), 'hand-over'))).toEqual([]);
    expect(first.main.exitCode).toBeNull();
    expect((await stat(userData())).mode & 0o777).toBe(0o700);
    expect(await readdir(folder)).not.toContain('ignored');
    await vi.waitFor(async () => expect(await openPorts(folder)).toEqual([]), 20_000);
    first.main.kill();
    const next = start(); // waits for the end of the first
    expect(await first.ended).toEqual([0, null]);
    await vi.waitFor(async () => expect(await openPorts(folder)).not.toEqual([]), 20_000);
    next.main.kill();
    expect(await next.ended).toEqual([0, null]);
  });

  test.each([
    { fault: 'no screen', env: { DISPLAY: ':999' }, says: /there is no screen :999\.$/ },
    {
      fault: 'no folder',
      env: { XDG_CONFIG_HOME: '/dev/null' },
      says: /cannot use its folder \/dev\/null\/Orbelo: .+\.$/,
    },
  ])('with $fault ends with one sentence and a code that tells of it', async ({ env, says }) => {
    const { ended, said } = start({ env });
    expect(await ended).toEqual([1, null]);
    expect((await said).trim()).toMatch(says);
  });
});
