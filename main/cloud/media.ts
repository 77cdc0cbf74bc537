import { randomBytes } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type ChannelReply, contracts } from '../../shared/contracts';
import { can } from '../../shared/editions';
import { failure } from '../../shared/failures';
import { accountToken } from '../core/accountToken';
import { runHelper } from '../core/helperPrograms';
import { concatSourceWav } from '../recording/sound/joinedSound';
import { assertSessionId } from '../store/foundations';
import { askService, jsonOf, postToService } from './services';

// The sound of lectures, for the phone's app.

const LONGEST_ENCODING_MS = 30 * 60_000;
const LONGEST_UPLOAD_MS = 30 * 60_000;

const Usage = contracts['media:usage'].output
  .omit({ signedIn: true })
  .partial({ canUpload: true, packs: true });

export async function getMediaUsage(): Promise<ChannelReply<'media:usage'>> {
  const nothing = { signedIn: false, usedBytes: 0, quotaBytes: 0, canUpload: false, packs: [] };
  const token = can('mediaUpload') && (await accountToken());
  if (!token) return nothing;
  const response = await postToService('media', '/v1/media/usage', {}, { token });
  const { data: usage } = Usage.safeParse(response.ok && (await jsonOf(response)));
  if (!usage) return { ...nothing, signedIn: true };
  const { canUpload = usage.quotaBytes > usage.usedBytes, packs = [] } = usage;
  return { ...usage, signedIn: true, canUpload, packs };
}

/** Sends what the microphone has heard; of a session without it, the computer's own sound. */
export async function uploadSessionAudio(
  sessionId: string,
): Promise<ChannelReply<'media:uploadAudio'>> {
  assertSessionId(sessionId);
  if (!can('mediaUpload') || process.platform !== 'darwin') throw failure('platform_unsupported');
  const token = await accountToken();
  if (!token) throw failure('not_signed_in');
  const sound =
    (await concatSourceWav(sessionId, 'mic')) ?? (await concatSourceWav(sessionId, 'system'));
  if (!sound) throw failure('no_audio');

  const file = await encoded(sessionId, sound.path);
  const response = await askService('media', `/v1/media/blob/${sessionId}/audio`, {
    method: 'PUT',
    token,
    headers: { 'content-type': 'audio/mp4' },
    body: file,
    signal: AbortSignal.timeout(LONGEST_UPLOAD_MS),
  });
  if (response.status === 413) throw failure('quota_exceeded');
  if (!response.ok) throw failure('upload_failed');
  return { bytes: file.length, durationSec: sound.durationSec };
}

export async function removeSessionMedia(sessionId: string, kind: string): Promise<void> {
  assertSessionId(sessionId);
  if (!can('mediaUpload')) return;
  const token = await accountToken();
  if (!token) throw failure('not_signed_in');
  const media = { sessionId, kind };
  const response = await postToService('media', '/v1/media/remove', media, { token });
  if (!response.ok) throw failure('remove_failed');
}

async function encoded(sessionId: string, wavPath: string): Promise<Buffer<ArrayBuffer>> {
  const name = `orbelo-${sessionId}-${randomBytes(4).toString('hex')}.m4a`;
  const path = join(tmpdir(), name);
  try {
    await transcodeToAac(wavPath, path);
    return await readFile(path);
  } finally {
    await rm(path, { force: true }).catch(() => {});
  }
}

async function transcodeToAac(source: string, dest: string): Promise<void> {
  const args = [source, dest, '-d', 'aac', '-f', 'm4af'];
  // Not every encoder takes the bit rate for every sound.
  const asAsked = await encode([...args, '-b', '48000']);
  if (asAsked.code === 0) return;
  const { code, signal, stderr } = await encode(args);
  if (code === 0) return;
  throw new Error(`afconvert failed: ${stderr.trim() || `exit code ${code ?? signal}`}`);
}

function encode(args: string[]) {
  return runHelper('afconvert', args, { timeoutMs: LONGEST_ENCODING_MS });
}
