import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const AUDIOCAP = fileURLToPath(
  new URL('../../../resources/linux-helper/audiocap', import.meta.url),
);
const hasSoundServer = existsSync('/usr/bin/pulseaudio') && existsSync('/usr/bin/parec');

test.skipIf(!hasSoundServer)(
  'what is played is recorded until standard input closes (needs pulseaudio)',
  { timeout: 60_000 },
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'orbelo-sound-'));
    const env = { PATH: process.env.PATH, HOME: folder, XDG_RUNTIME_DIR: folder };
    const server = spawn(
      'pulseaudio',
      ['-n', '--daemonize=no', '--exit-idle-time=-1', '--load=module-native-protocol-unix'].concat(
        '--load=module-null-sink',
      ),
      { env, stdio: 'ignore' },
    );
    const started: ChildProcess[] = [server];
    try {
      while (!existsSync(join(folder, 'pulse/native'))) await new Promise((r) => setTimeout(r, 50));
      const recorder = spawn(AUDIOCAP, ['--rate', '16000', '--exclude-pid', '1'], { env });
      started.push(recorder);
      const samples: Buffer[] = [];
      recorder.stdout.on('data', (data: Buffer) => samples.push(data));
      expect(String((await once(recorder.stderr, 'data'))[0])).toBe('ready\n');

      const player = spawn('paplay', ['--raw', '--rate=16000', '--channels=1'], { env });
      player.stdin.end(tone(440, 1));
      await once(player, 'exit');
      recorder.stdin.end();
      expect((await once(recorder, 'close'))[0]).toBe(0);
      expect(crossings(Buffer.concat(samples))).toBeGreaterThan(2 * 440 * 0.8);
    } finally {
      for (const child of started) child.kill();
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    }
  },
);

function tone(frequency: number, seconds: number): Buffer {
  const samples = new Int16Array(16000 * seconds);
  for (let i = 0; i < samples.length; i++)
    samples[i] = 10_000 * Math.sin((2 * Math.PI * frequency * i) / 16000);
  return Buffer.from(samples.buffer);
}

/** How often the sound changes its sign. */
function crossings(bytes: Buffer): number {
  let count = 0;
  for (let at = 2; at + 1 < bytes.length; at += 2)
    if (bytes.readInt16LE(at - 2) < 0 !== bytes.readInt16LE(at) < 0) count++;
  return count;
}
