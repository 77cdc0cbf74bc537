import { access, readFile, symlink, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { platform } from '../../platform';
import { onDeleted } from './deletions';
import { sessionsRoot } from './foundations';
import {
  captureLog,
  type DeleteScope,
  deleteSession,
  getSession,
  listSessionMeta,
  listSessions,
} from './sessions';
import { claimSession } from './sessionUse';
import { writeSession } from './testSessions';

const trash = vi.spyOn(platform.system, 'moveToTrash');
beforeEach(() => {
  trash.mockReset().mockResolvedValue();
});

const media = {
  'mic/000000.wav': 'four',
  'system/000000.wav': 'sixsix',
  'screenshots/000003.jpg': 'b',
  'screenshots/000001.jpg': 'a',
  'screenshots/.trash/000002.jpg': 'gone',
  'video/seg-000.webm': 'eighteight',
  '.cache/mixed.wav': 'joined',
};

test('the list holds every readable session, newest first, with its media', async () => {
  await writeSession('old', { startedAt: '2026-01-01T09:00:00.000Z', tags: ['a'] }, media);
  await writeSession('new', { startedAt: '2026-02-01T09:00:00.000Z' });
  await writeSession('damaged', {}, { 'session.json': '{' });
  await writeSession('odd', { startedAt: '2025-01-01T09:00:00.000Z' }, { mic: 'not a folder' });
  await writeFile(join(sessionsRoot(), 'stray.txt'), 'x');
  await symlink('video', join(sessionsRoot(), 'odd/video')); // to itself
  // A copy made in the file manager still carries the original's id.
  await writeSession('copy', { id: 'old' });

  const items = await listSessions();
  expect(items.map((item) => item.session.id)).toEqual(['new', 'old', 'odd']);
  expect(items[1]).toMatchObject({
    mic: { count: 1, bytes: 4 },
    systemAudio: { count: 1, bytes: 6 },
    screenshots: { count: 2, bytes: 2 },
    video: { count: 1, bytes: 10 },
    firstScreenshotPath: 'screenshots/000001.jpg',
    thumbnailPath: null,
  });
  expect((await listSessionMeta()).map(({ id, tags }) => [id, tags])).toEqual([
    ['new', []],
    ['old', ['a']],
    ['odd', []],
  ]);
  await expect(getSession('damaged')).rejects.toThrow('session.json: invalid JSON — ');
  await expect(getSession('nowhere')).rejects.toThrow('ENOENT');
});

test('a media folder that settled is measured again only when it changes', async () => {
  const path = await writeSession('kept', {}, media);
  const longAgo = new Date(Date.now() - 60_000);
  await utimes(join(path, 'mic'), longAgo, longAgo);
  await getSession('kept');
  await writeFile(join(path, 'mic/000000.wav'), 'grown, which the folder does not tell');
  expect((await getSession('kept')).mic).toEqual({ count: 1, bytes: 4 });
  await writeFile(join(path, 'mic/000001.wav'), 'new');
  expect((await getSession('kept')).mic.count).toBe(2);

  // While it is recorded, files grow all the time.
  await writeSession('live', { status: 'recording' }, media);
  await utimes(join(sessionsRoot(), 'live/video'), longAgo, longAgo);
  await getSession('live');
  await writeFile(join(sessionsRoot(), 'live/video/seg-000.webm'), 'grown');
  expect((await getSession('live')).video.bytes).toBe(5);
});

test.each<{ scope: DeleteScope; trashed: string[]; bytes: number; joinedAudio: boolean }>([
  { scope: 'all', trashed: [''], bytes: 22, joinedAudio: true },
  {
    scope: 'raw',
    trashed: ['mic', 'system', 'screenshots', 'video'],
    bytes: 22,
    joinedAudio: false,
  },
  { scope: 'audio', trashed: ['mic', 'system'], bytes: 10, joinedAudio: false },
  { scope: 'screenshots', trashed: ['screenshots'], bytes: 2, joinedAudio: true },
  { scope: 'video', trashed: ['video'], bytes: 10, joinedAudio: true },
])(
  'deleting "$scope" moves $trashed to the trash',
  async ({ scope, trashed, bytes, joinedAudio }) => {
    const path = await writeSession(`delete-${scope}`, {}, media);
    expect(await deleteSession(`delete-${scope}`, scope)).toBe(bytes);
    expect(trash.mock.calls.map(([moved]) => moved)).toEqual(
      trashed.map((name) => join(path, name)),
    );
    const cache = access(join(path, '.cache')).then(
      () => true,
      () => false,
    );
    expect(await cache).toBe(joinedAudio);
  },
);

test('the session being recorded is not deleted, not even a part of it', async () => {
  const letGo = claimSession('running', 'recording');
  await expect(deleteSession('running', 'video')).rejects.toThrow('this session is being recorded');
  letGo();
  expect(trash).not.toHaveBeenCalled();
});

test('sound that is being transcribed stays, unless the whole session goes', async () => {
  await writeSession('heard', {}, media);
  const letGo = claimSession('heard', 'transcription', async () => {
    await delay(10);
    expect(trash).not.toHaveBeenCalled();
    letGo();
  });
  await expect(deleteSession('heard', 'audio')).rejects.toThrow('transcription already running');
  const forget = vi.fn();
  const stopListening = onDeleted('sessions', 'test', forget);
  await deleteSession('heard', 'all');
  stopListening();
  expect(trash).toHaveBeenCalledOnce();
  expect(forget).toHaveBeenCalledWith('heard');
});

test('log lines keep their order, and a bad id is ignored', async () => {
  const path = await writeSession('logged');
  for (const line of ['one', 'two', 'three']) captureLog('logged', line);
  captureLog('../logged', 'outside');
  await vi.waitFor(async () => {
    const log = await readFile(join(path, 'capture-debug.log'), 'utf8');
    expect(log).toMatch(/^\S+Z one\n\S+Z two\n\S+Z three\n$/);
  });
});
