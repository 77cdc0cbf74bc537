import { chmod, readdir, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { afterEach, expect, test, vi } from 'vitest';
import { say } from '../../test/standIn/speech';
import { recordSpeech } from '../recording/sound/testSpeech';
import { userDataFile } from '../store/foundations';
import { writeSession } from '../store/testSessions';
import { getMediaUsage, getUploadState, removeSessionMedia, uploadSessionAudio } from './media';
import { cloudForTests } from './testCloud';

const service = cloudForTests();
afterEach(() => vi.restoreAllMocks());

/** An encoder of macOS that refuses to be given a bit rate. */
async function runOnMac(): Promise<void> {
  const path = userDataFile('afconvert.sh');
  await writeFile(
    path,
    '#!/bin/sh\ncase "$*" in *"-b 48000") echo "no bit rate" >&2; exit 1;; esac\n' +
      '[ "$3 $4 $5 $6" = "-d aac -f m4af" ] && (echo aac; cat "$1") > "$2"\n',
  );
  await chmod(path, 0o755);
  vi.stubEnv('ORBELO_AFCONVERT', path);
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
}

test('the sound of a lecture goes to the phone, and is taken back', async () => {
  await runOnMac();
  await writeSession('lecture', { space: 'study' });
  await recordSpeech('lecture', 'system', say('the tide turns', 0), 3);
  const sending = uploadSessionAudio('lecture');
  expect(getUploadState('lecture')).toMatchObject({ percent: 0 });
  // Pressed once more, as on a page that was left and opened again.
  expect(await uploadSessionAudio('lecture')).toBe(await sending);
  expect(service.requests).toEqual(['PUT /v1/media/blob/lecture/audio']);
  expect(getUploadState('lecture')).toEqual({ percent: null, error: null });
  const { bytes, durationSec } = await sending;
  expect(durationSec).toBeCloseTo(3, 1);
  const sent = service.media.blobs.get('ada/lecture/audio')!;
  expect(sent.subarray(0, 8).toString('latin1')).toBe('aac\nRIFF');
  expect(sent).toHaveLength(bytes);
  const pack = { sessionId: 'lecture', kind: 'audio', bytes };
  expect(await getMediaUsage()).toMatchObject({ signedIn: true, canUpload: true, packs: [pack] });
  expect((await readdir(tmpdir())).filter((name) => name.includes('-lecture-'))).toEqual([]);

  await removeSessionMedia('lecture', 'audio');
  expect(service.media.blobs.size).toBe(0);
  await expect(removeSessionMedia('lecture', 'audio')).rejects.toThrow('remove_failed');

  service.media.quotaBytes = 10;
  await expect(uploadSessionAudio('lecture')).rejects.toThrow('quota_exceeded');
  expect(getUploadState('lecture')).toMatchObject({ error: 'quota_exceeded' });
  service.media.quotaBytes = 0;
  expect(await getMediaUsage()).toMatchObject({ signedIn: true, canUpload: false });

  await writeSession('silent');
  await expect(uploadSessionAudio('silent')).rejects.toThrow('no_audio');
});

test('elsewhere, and signed out, nobody is asked', async () => {
  const { length } = service.requests;
  await expect(uploadSessionAudio('lecture')).rejects.toThrow('platform_unsupported');
  vi.stubEnv('ORBELO_ACCOUNT_TOKEN', '');
  expect(await getMediaUsage()).toMatchObject({ signedIn: false, canUpload: false, packs: [] });
  await expect(removeSessionMedia('lecture', 'audio')).rejects.toThrow('not_signed_in');
  expect(service.requests).toHaveLength(length);
});
