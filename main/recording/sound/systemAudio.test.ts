import { existsSync, symlinkSync } from 'node:fs';
import { chmod, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { sessionDir } from '../../store/foundations';
import { writeSession } from '../../store/testSessions';
import { chunkPath, listChunks } from './chunks';
import { startSystemAudio, stopSystemAudio } from './systemAudio';

/** Plays seconds of sound (samples of 1) as fast as they are taken, then waits to be told to end. */
async function playing(seconds: number, before = "process.stderr.write('ready\\n');") {
  const path = join(await writeSession('player'), 'audiocap');
  const script = `#!${process.execPath}
    ${before}
    process.stdout.write(Buffer.alloc(${seconds * 32000}, Buffer.from([1, 0])));
    process.stdin.resume();`;
  await writeFile(path, script);
  await chmod(path, 0o755);
  process.env.ORBELO_AUDIOCAP = path;
}
afterEach(async () => {
  await stopSystemAudio();
  delete process.env.ORBELO_AUDIOCAP;
});

async function record(sessionId: string, recordedSec: () => number) {
  await startSystemAudio(sessionId, { includeApp: true, isWanted: () => true, recordedSec });
  await stopSystemAudio();
  const chunks = await listChunks(sessionId, 'system');
  return chunks.map(({ bytes }) => (bytes - 44) / 32000);
}

test('sound is cut into chunks, numbered on after a pause', async () => {
  await writeSession('s1');
  await playing(12);
  expect(await record('s1', () => 0)).toEqual([5, 5, 2]);
  expect(await record('s1', () => 12)).toEqual([5, 5, 2, 5, 5, 2]);
});

test('where the system delivered nothing, silence keeps the track as long as the recording', async () => {
  await writeSession('s2');
  await playing(2);
  expect(await record('s2', () => 9)).toEqual([5, 4]);
  const first = await readFile(join(sessionDir('s2'), 'system', '000000.wav'));
  const second = await readFile(join(sessionDir('s2'), 'system', '000001.wav'));
  const isSound = (chunk: Buffer, sec: number) => chunk.readInt16LE(44 + sec * 32000) === 1;
  // The sound arrived at second 9, so its end is there.
  expect([isSound(first, 0), isSound(first, 4.9), isSound(second, 1.9)]).toEqual([
    false,
    false,
    false,
  ]);
  expect([isSound(second, 2.1), isSound(second, 3.9)]).toEqual([true, true]);
});

test('a capture that cannot begin says why', async () => {
  await writeSession('s3');
  await playing(0, "process.stderr.write('no sound server\\n'); process.exit(1);");
  await expect(record('s3', () => 0)).rejects.toThrow(
    'system audio capture failed: no sound server',
  );
});

test.runIf(existsSync('/dev/full'))(
  'a chunk for which the disk has no room waits until it has',
  async () => {
    await writeSession('s4');
    await playing(12);
    let isFull = false;
    await record('s4', () => {
      if (!isFull) symlinkSync('/dev/full', chunkPath('s4', 'system', 1));
      isFull = true;
      return 0;
    });
    const chunks = await listChunks('s4', 'system');
    expect(chunks.map(({ bytes }) => (bytes - 44) / 32000)).toEqual([5, 5, 2]);
  },
);
