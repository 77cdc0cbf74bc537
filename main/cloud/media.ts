import { randomBytes } from 'node:crypto';
import { rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type ChannelReply, contracts } from '../../shared/contracts';
import { can } from '../../shared/editions';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { accountToken } from '../core/accountToken';
import { runHelper } from '../core/helperPrograms';
import { emitEvent } from '../core/ipc';
import { concatSourceWav } from '../recording/sound/joinedSound';
import { assertSessionId } from '../store/foundations';
import { askService, jsonOf, postToService, withFile } from './services';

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

type Upload = ChannelReply<'media:uploadAudio'>;
type UploadState = ChannelReply<'media:uploadState'>;

const IDLE: UploadState = { percent: null, error: null };

const running = new Map<string, Promise<Upload>>();
/** Of each session's last upload. The page may be left and opened again meanwhile. */
const states = new Map<string, UploadState>();

export function getUploadState(sessionId: string): UploadState {
  return states.get(sessionId) ?? IDLE;
}

/** A second one would send the same once more, so it joins the one that runs. */
export function uploadSessionAudio(sessionId: string): Promise<Upload> {
  const upload = running.get(sessionId) ?? startUpload(sessionId);
  running.set(sessionId, upload);
  return upload;
}

async function startUpload(sessionId: string): Promise<Upload> {
  const tell = (state: UploadState) => {
    states.set(sessionId, state);
    emitEvent('media:uploadChanged', { sessionId });
  };
  tell({ ...IDLE, percent: 0 });
  try {
    const done = await upload(sessionId, (percent) => {
      // Some may still go out after the service has refused the rest.
      const isNews = running.has(sessionId) && getUploadState(sessionId).percent !== percent;
      if (isNews) tell({ ...IDLE, percent });
    });
    tell(IDLE);
    return done;
  } catch (error) {
    tell({ ...IDLE, error: messageOf(error) });
    throw error;
  } finally {
    running.delete(sessionId);
  }
}

/** Sends what the microphone has heard; of a session without it, the computer's own sound. */
async function upload(sessionId: string, onSent: (percent: number) => void): Promise<Upload> {
  assertSessionId(sessionId);
  if (!can('mediaUpload') || process.platform !== 'darwin') throw failure('platform_unsupported');
  const token = await accountToken();
  if (!token) throw failure('not_signed_in');
  const sound =
    (await concatSourceWav(sessionId, 'mic')) ?? (await concatSourceWav(sessionId, 'system'));
  if (!sound) throw failure('no_audio');

  const path = join(tmpdir(), `orbelo-${sessionId}-${randomBytes(4).toString('hex')}.m4a`);
  try {
    await transcodeToAac(sound.path, path);
    const { size: bytes } = await stat(path);
    const response = await askService('media', `/v1/media/blob/${sessionId}/audio`, {
      ...withFile(path, (sent) => onSent(Math.floor((100 * sent) / bytes))),
      token,
      headers: { 'content-type': 'audio/mp4', 'content-length': String(bytes) },
      signal: AbortSignal.timeout(LONGEST_UPLOAD_MS),
    });
    if (response.status === 413) throw failure('quota_exceeded');
    if (!response.ok) throw failure('upload_failed');
    return { bytes, durationSec: sound.durationSec };
  } finally {
    await rm(path, { force: true }).catch(() => {});
  }
}

export async function removeSessionMedia(sessionId: string, kind: string): Promise<void> {
  assertSessionId(sessionId);
  if (!can('mediaUpload')) return;
  const token = await accountToken();
  if (!token) throw failure('not_signed_in');
  const media = { sessionId, kind };
  const response = await postToService('media', '/v1/media/remove', media, { token });
  if (!response.ok) throw failure('remove_failed');
  states.delete(sessionId);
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
