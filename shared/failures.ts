import { messageOf } from './messageOf';

/**
 * Why something failed, where a window acts on it or has a sentence of its own for it. The code
 * begins the failure's text, the only thing of an error that crosses to another process.
 */
export const FAILURE_CODES = [
  /** The user stopped it. */
  'cancelled',
  /** Another computer can't be reached: the same may go well later. */
  'offline',

  // Files. Node puts these before its own texts.
  'ENOSPC',
  'EDQUOT',
  'EACCES',
  'EROFS',
  'ENOENT',
  /** One of Orbelo's own files, changed from outside or cut short. */
  'file-damaged',

  /** Secrets are kept with its help only. */
  'keyring-closed',
  /** It is being recorded or transcribed. */
  'session-busy',
  'name-taken',

  // The language model.
  'no-llm',
  /** None that Orbelo could start is on this computer. */
  'llm-server-missing',
  /** The one on this computer doesn't answer. */
  'llm-server-down',
  'llm-unreachable',
  /** Something answers there, but no language model. */
  'llm-wrong-address',
  'llm-model-missing',
  'llm-refused',
  'llm-busy',
  'llm-slow',
  'llm-failed',
  'cloud-account',
  'cloud-limit',
  'cloud-too-long',
  /** Orbelo Cloud runs the prompts that it knows, and no others. */
  'cloud-unsupported',

  /** No session, or none with anything that questions could be made from. */
  'nothing-to-quiz',

  // Speech recognition.
  'no-sound',
  'no-speech',
  'no-transcript',
  'speech-model-missing',
  'speech-model-damaged',
  'speech-program-missing',
  'speech-program-failed',
  'out-of-memory',
  'download-damaged',

  /** No screen or window to record, or not the chosen one. */
  'source-missing',

  // The microphone.
  'mic-refused',
  'mic-missing',
  'mic-failed',
  'mic-lost',

  // The camera, and imported files.
  'camera-failed',
  'media-unsupported',
  'media-unreadable',
  'media-silent',
  'converter-missing',

  // Study material.
  /** A scanned document, for example: its pages are pictures. */
  'no-text',
  'document-unreadable',
  'anki-not-apkg',
  'anki-new-format',
  'anki-empty',
  'youtube-fetch-failed',
  'youtube-no-captions',

  // The sound of a lecture, for the phone.
  'platform_unsupported',
  'not_signed_in',
  'no_audio',
  'quota_exceeded',
  'upload_failed',
  'remove_failed',

  // Lesson packages.
  'not_a_lesson',
  /** Made by a newer version of the program. */
  'unsupported_version',
  /** What it holds isn't what it says it holds. */
  'bad_manifest',
  'bad_hash',
  /** A name in it leads out of the folder it is unpacked into. */
  'unsafe_path',

  // Shared lessons, in the words of the share service.
  'invalid_token',
  'invalid_email',
  'too_many_recipients',
  'rate_limited',
  'too_large',
  'bad_request',
  'internal',
  'bad_secret',
  'not_found',
  'revoked',
  'expired',
  /** The sender's upload isn't complete. */
  'not_uploaded',
  'invalid_link',
  'network',

  /** Whatever answers there is no update service, or has no update to give. */
  'update-unreadable',
  /** Its maker hasn't signed it. */
  'update-refused',
  'update-not-installed',
  /** The system lets only administrators install it. */
  'update-not-allowed',

  /** A Word file takes only so much. */
  'document-too-long',
  /** No program on this computer takes a draft. */
  'mail-program-missing',
] as const;
export type FailureCode = (typeof FAILURE_CODES)[number];

/** An error that windows know by its code. `words` say more, for whoever opens the details. */
export function failure(code: FailureCode, words = ''): Error {
  return new Error(words ? `${code}: ${words}` : code);
}

/** Takes an error, or the text of one; null when it has no code. */
export function codeOf(error: unknown): FailureCode | null {
  const [start] = messageOf(error).split(':', 1);
  return FAILURE_CODES.find((code) => code === start) ?? null;
}

/** What the failing program said, without the code. */
export function wordsOf(error: unknown): string {
  const text = messageOf(error);
  const code = codeOf(error);
  return code ? text.slice(code.length).replace(/^:\s*/, '') : text;
}
