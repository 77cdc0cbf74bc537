import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { startApp } from './app';
import { type ModelServer, startModelServer } from './standIn/modelServer';

const KEY = 'sk-very-secret';
const hasKeyring = ['gnome-keyring-daemon', 'dbus-daemon'].every((name) =>
  existsSync(`/usr/bin/${name}`),
);

describe.skipIf(!hasKeyring)('an API key (needs gnome-keyring)', () => {
  let folder: string;
  let model: ModelServer;

  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'orbelo-keyring-'));
    model = await startModelServer();
  });
  afterEach(async () => {
    await model.stop();
    await rm(folder, { recursive: true, force: true });
  });

  /** What the program answers in a desktop session of its own, whose keyring is open or locked. */
  async function inSession(isOpen: boolean, requests: [channel: string, input: unknown][]) {
    const env: Record<string, string> = { XDG_DATA_HOME: folder, XDG_RUNTIME_DIR: folder };
    const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    const [address] = await once(bus.stdout, 'data');
    env.DBUS_SESSION_BUS_ADDRESS = String(address).trim();
    if (isOpen) {
      // Goes on in the background, and ends with the session. Locked, the session starts it itself.
      const keyring = spawn('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
        env: { ...process.env, ...env },
        stdio: ['pipe', 'ignore', 'ignore'],
      });
      keyring.stdin.end('password');
      await once(keyring, 'exit');
    }
    const app = await startApp({ userData: join(folder, 'data'), env });
    try {
      const answers = [];
      for (const request of requests) {
        const invoke = `orbelo.invoke(...${JSON.stringify(request)}).catch(({ message }) => message)`;
        answers.push(await app.window.evaluate(invoke));
      }
      expect(app.log()).not.toContain(KEY);
      return answers;
    } finally {
      await app.stop();
      bus.kill();
    }
  }

  test('is kept through a restart, and neither stored nor used without the keyring', async () => {
    const save = { provider: 'openai', openaiApiKey: KEY, openaiBaseUrl: `${model.url}/v1` };
    const settings = () => readFile(join(folder, 'data/settings.json'), 'utf8');

    expect(await inSession(false, [['llm:setConfig', save]])).toEqual([
      expect.stringContaining('keyring-closed'),
    ]);
    await inSession(true, [['llm:setConfig', save]]);
    expect(await settings()).toContain('openaiApiKeyEncrypted');
    expect(await settings()).not.toContain(KEY);

    expect(await inSession(true, [['llm:test', {}]])).toMatchObject([{ ok: true }]);
    expect(model.chats.map(({ headers }) => headers.authorization)).toEqual([`Bearer ${KEY}`]);
    expect(await inSession(false, [['llm:test', {}]])).toMatchObject([
      { ok: false, error: 'keyring-closed' },
    ]);
  });
});
