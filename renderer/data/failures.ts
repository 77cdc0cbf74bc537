import { codeOf, type FailureCode, wordsOf } from '../../shared/failures';
import type { TextKey } from '../../shared/translations';

/** The sentence for each way to fail. */
const SENTENCES: Record<FailureCode, TextKey> = {
  cancelled: 'failure.cancelled',
  offline: 'failure.offline',
  ENOSPC: 'failure.diskFull',
  EDQUOT: 'failure.diskFull',
  EACCES: 'failure.noAccess',
  EROFS: 'failure.noAccess',
  ENOENT: 'failure.gone',
  'file-damaged': 'failure.fileDamaged',
  'keyring-closed': 'failure.keyringClosed',
  'session-busy': 'failure.sessionBusy',
  'name-taken': 'failure.nameTaken',
  'no-llm': 'ai.setup.help',
  'llm-server-missing': 'failure.llmServerMissing',
  'llm-server-down': 'failure.llmServerDown',
  'llm-unreachable': 'session.pipeline.networkFailed',
  'llm-wrong-address': 'failure.llmWrongAddress',
  'llm-model-missing': 'failure.llmModelMissing',
  'llm-refused': 'failure.llmRefused',
  'llm-busy': 'failure.llmBusy',
  'llm-slow': 'failure.llmSlow',
  'llm-failed': 'failure.llmFailed',
  'cloud-account': 'failure.cloudAccount',
  'cloud-limit': 'failure.cloudLimit',
  'cloud-too-long': 'failure.cloudTooLong',
  'cloud-unsupported': 'failure.cloudUnsupported',
  'nothing-to-quiz': 'failure.nothingToQuiz',
  'no-sound': 'failure.noSound',
  'no-speech': 'pipeline.progress.emptyTranscript',
  'no-transcript': 'failure.noTranscript',
  'speech-model-missing': 'failure.speechModelMissing',
  'speech-model-damaged': 'failure.speechModelDamaged',
  'speech-program-missing': 'failure.speechProgramMissing',
  'speech-program-failed': 'failure.speechProgramFailed',
  'out-of-memory': 'failure.outOfMemory',
  'download-damaged': 'failure.downloadDamaged',
  'source-missing': 'failure.sourceMissing',
  'mic-refused': 'failure.micRefused',
  'mic-missing': 'failure.micMissing',
  'mic-failed': 'failure.micFailed',
  'mic-lost': 'failure.micLost',
  'camera-failed': 'failure.cameraFailed',
  'media-unsupported': 'failure.mediaUnsupported',
  'media-unreadable': 'failure.mediaUnreadable',
  'media-silent': 'failure.mediaSilent',
  'converter-missing': 'failure.converterMissing',
  'no-text': 'gamification.add.emptyResult',
  'document-unreadable': 'failure.documentUnreadable',
  'anki-not-apkg': 'gamification.add.ankiNotApkg',
  'anki-new-format': 'gamification.add.ankiNewFormat',
  'anki-empty': 'gamification.add.ankiEmpty',
  'youtube-fetch-failed': 'studyYoutube.quickFailed',
  'youtube-no-captions': 'studyYoutube.noCaptions',
  platform_unsupported: 'session.media.errPlatform',
  not_signed_in: 'session.media.errSignIn',
  no_audio: 'session.media.errNoAudio',
  quota_exceeded: 'session.media.errQuota',
  upload_failed: 'session.media.errGeneric',
  remove_failed: 'session.media.errRemove',
  not_a_lesson: 'gamification.add.lessonInvalid',
  unsupported_version: 'gamification.add.lessonNewerVersion',
  bad_manifest: 'gamification.add.lessonCorrupt',
  bad_hash: 'gamification.add.lessonCorrupt',
  unsafe_path: 'gamification.add.lessonCorrupt',
  invalid_token: 'share.send.errors.identity',
  invalid_email: 'share.send.errors.invalidEmail',
  too_many_recipients: 'share.send.errors.tooManyRecipients',
  rate_limited: 'share.send.errors.rateLimited',
  too_large: 'share.send.errors.tooLarge',
  bad_request: 'share.send.errors.generic',
  internal: 'share.send.errors.generic',
  bad_secret: 'share.incoming.errorBadSecret',
  not_found: 'share.incoming.errorNotFound',
  revoked: 'share.incoming.errorRevoked',
  expired: 'share.incoming.errorExpired',
  not_uploaded: 'share.incoming.errorNotUploaded',
  invalid_link: 'share.incoming.errorInvalidLink',
  network: 'share.incoming.errorNetwork',
  'update-unreadable': 'failure.updateUnreadable',
  'update-refused': 'failure.updateRefused',
  'update-not-installed': 'failure.updateNotInstalled',
  'update-not-allowed': 'failure.updateNotAllowed',
  'document-too-long': 'failure.documentTooLong',
  'mail-program-missing': 'failure.mailProgramMissing',
};

/** Where the thing can be had that is missing. */
const LINKS: Partial<Record<FailureCode, string>> = {
  'llm-server-missing': 'https://ollama.com/download',
};

/** The key of the sentence that says it, unless the failure is an unforeseen one, and the program's own words. */
export function explain(failure: unknown): { sentence?: TextKey; link?: string; details: string } {
  const code = codeOf(failure);
  if (!code) return { details: wordsOf(failure) };
  return { sentence: SENTENCES[code], link: LINKS[code], details: wordsOf(failure) };
}

/** Another try can only end in the same way where nothing was said, or while the speech model is missing. */
export function isWorthRetrying(failure: unknown): boolean {
  const code = codeOf(failure);
  return !code || !['no-speech', 'speech-model-missing', 'speech-model-damaged'].includes(code);
}
