import type { TFunction } from 'i18next';
import type { EventPayload } from '../../../shared/events';
import type { RecordingSessionInfo } from '../useRecordingControl';

type Prompt = EventPayload<'recording:captureFallbackPending'>;

export type FallbackKind =
  /** The full screen has taken the place of the lost source already. */
  | 'recovered'
  /** The source stopped changing: the user may share another window. */
  | 'sharing'
  | 'meetingLost'
  | 'camera'
  | 'lost';

export function fallbackKind(
  prompt: Prompt,
  session: Pick<RecordingSessionInfo, 'meeting' | 'camera'> | null,
): FallbackKind {
  if (prompt.recovered) return 'recovered';
  if (prompt.sharing) return 'sharing';
  if (session?.camera) return 'camera';
  return session?.meeting ? 'meetingLost' : 'lost';
}

export function fallbackTexts(
  { sourceName: source }: Prompt,
  kind: FallbackKind,
  t: TFunction,
): { title: string; text: string } {
  const texts = (title: string, text: string, values = {}) => ({
    title: t(`recording.${title}`),
    text: t(`recording.${text}`, values),
  });
  switch (kind) {
    case 'recovered':
      return texts('fallbackRecoveredTitle', 'fallbackRecoveredBody', {
        reason: t('recording.fallbackRecoveredReason'),
      });
    case 'sharing':
      return texts('fallbackSharingTitle', 'fallbackSharingBody', {
        source: source ?? t('recording.fallbackPinnedWindow'),
      });
    case 'meetingLost':
      return source
        ? texts('fallbackMeetingLostTitle', 'fallbackMeetingLostBody', { source })
        : texts('fallbackMeetingLostTitle', 'fallbackMeetingLostBodyUnnamed');
    case 'camera':
      return texts('cameraLostTitle', 'cameraLostBody');
    case 'lost':
      return source
        ? texts('fallbackLostTitle', 'fallbackLostBodyNamed', { source })
        : texts('fallbackLostTitle', 'fallbackLostBody');
  }
}
