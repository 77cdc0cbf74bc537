import { execFileSync } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { build } from 'vite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sessionRow, startApp } from './app';
import { makeProfile } from './profile';

const ROOT = fileURLToPath(new URL('..', import.meta.url));

let folder: string;
let userData: string;
let publicKey: string;
let service: Server;
/** Answers the request for the package itself. */
let sendPackage: (response: ServerResponse, content: Buffer) => unknown;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'orbelo-updates-'));
  userData = await makeProfile({ titles: ['Budget'] });
  await Promise.all(['feed', 'programs'].map((name) => mkdir(join(folder, name))));
  const keys = generateKeyPairSync('ed25519');
  publicKey = keys.publicKey.export({ format: 'pem', type: 'spki' }).toString();
  await writeFile(
    join(folder, 'private.pem'),
    keys.privateKey.export({ format: 'pem', type: 'pkcs8' }),
  );
  service = createServer(async ({ url }, response) => {
    const content = await readFile(join(folder, 'feed', url!)).catch(() => null);
    if (!content) response.writeHead(404).end();
    else if (url!.endsWith('.deb')) sendPackage(response, content);
    else response.end(content);
  });
  await once(service.listen(0, '127.0.0.1'), 'listening');
});

afterEach(async () => {
  service.closeAllConnections();
  service.close();
  await rm(folder, { recursive: true });
  await rm(userData, { recursive: true, force: true, maxRetries: 10 });
});

test('a newer version is offered, fetched, refused when it was changed on the way, and installed with consent', async () => {
  const installed = join(folder, 'installed');
  await buildProgram('0.1.0', installed);
  for (const name of ['dist/bridge', 'dist/renderer', 'node_modules', 'resources'])
    await symlink(join(ROOT, name), join(installed, name));
  await publish('0.2.0');
  // They stand for the system's question and its installer. The first time the user says no.
  await program('pkexec', `if mkdir "${folder}/asked"; then exit 126; fi; exec "$@"`);
  await program('apt-get', `for last; do :; done; dpkg-deb --extract "$last" "${installed}"`);

  const app = await startApp({
    userData,
    script: join(installed, 'dist/main/index.js'),
    env: {
      ORBELO_UPDATER_DEV: '1',
      ORBELO_UPDATE_FEED: `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
      NO_PROXY: '127.0.0.1',
      PATH: `${join(folder, 'programs')}:${process.env.PATH}`,
    },
  });
  await app.window.getByRole('button', { name: 'Settings', exact: true }).click();
  const settings = app.window.getByRole('region', { name: 'About Orbelo' });
  const press = (name: string) => settings.getByRole('button', { name, exact: true }).click();

  sendPackage = (response, content) => response.end(content.fill(0, 200, 300));
  await press('Download 0.2.0');
  await settings.getByText("The download didn't arrive whole").waitFor();
  expect(await readdir(userData)).not.toContain('updates');

  let sendRest = () => {};
  sendPackage = (response, content) => {
    const half = content.length / 2;
    response.write(content.subarray(0, half));
    sendRest = () => response.end(content.subarray(half));
  };
  await press('Check for updates');
  await press('Download 0.2.0');
  await settings.getByText(/^Downloading… (49|50)%$/).waitFor();
  sendRest();

  await press('Restart and install');
  await expect.poll(() => readdir(folder)).toContain('asked');
  const ended = once(app.main, 'exit');
  const debugPort = join(userData, 'browser/DevToolsActivePort');
  await rm(debugPort);
  await press('Restart and install');
  expect(await ended).toEqual([0, null]);

  const port = await vi.waitFor(
    async () => /^\d+/.exec(await readFile(debugPort, 'utf8'))![0],
    60_000,
  );
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const context = browser.contexts()[0]!;
  const window = context.pages()[0] ?? (await context.waitForEvent('page'));
  await sessionRow(window, 'Budget').waitFor();
  await window.getByRole('button', { name: 'Settings', exact: true }).click();
  await window.getByRole('definition').getByText('0.2.0').waitFor();
  await expect.poll(() => readdir(userData)).not.toContain('updates');
  await window.close();
});

/** What is installed of one version, but for the parts that don't change. */
async function buildProgram(version: string, into: string): Promise<void> {
  await build({
    configFile: join(ROOT, 'vite.main.config.ts'),
    root: ROOT,
    logLevel: 'error',
    define: {
      __ORBELO_VERSION__: JSON.stringify(version),
      __ORBELO_UPDATE_PUBLIC_KEY__: JSON.stringify(publicKey),
    },
    build: { outDir: join(into, 'dist/main') },
  });
  await writeFile(join(into, 'package.json'), JSON.stringify({ type: 'module', version }));
}

async function publish(version: string): Promise<void> {
  const content = join(folder, 'content');
  await buildProgram(version, content);
  await mkdir(join(content, 'DEBIAN'));
  const architecture = execFileSync('dpkg', ['--print-architecture'], { encoding: 'utf8' }).trim();
  const control = `Package: orbelo\nVersion: ${version}\nArchitecture: ${architecture}\nMaintainer: Orbelo <hello@orbelo.invalid>\nDescription: test\n`;
  await writeFile(join(content, 'DEBIAN/control'), control);
  const file = join(folder, 'feed', `orbelo_${version}.deb`);
  execFileSync('dpkg-deb', ['--build', content, file]);
  execFileSync(process.execPath, [join(ROOT, 'scripts/feed.mjs'), file], {
    env: { ...process.env, ORBELO_UPDATE_PRIVATE_KEY_FILE: join(folder, 'private.pem') },
  });
}

async function program(name: string, script: string): Promise<void> {
  await writeFile(join(folder, 'programs', name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}
