import type { TFunction } from 'i18next';
import type { EventPayload } from '../../../shared/events';
import type { TextKey } from '../../../shared/translations';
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
  const texts = (title: TextKey, text: TextKey, values = {}) => ({
    title: t(title),
    text: t(text, values),
  });
  switch (kind) {
    case 'recovered':
      return texts('recording.fallbackRecoveredTitle', 'recording.fallbackRecoveredBody', {
        reason: t('recording.fallbackRecoveredReason'),
      });
    case 'sharing':
      return texts('recording.fallbackSharingTitle', 'recording.fallbackSharingBody', {
        source: source ?? t('recording.fallbackPinnedWindow'),
      });
    case 'meetingLost':
      return source
        ? texts('recording.fallbackMeetingLostTitle', 'recording.fallbackMeetingLostBody', {
            source,
          })
        : texts('recording.fallbackMeetingLostTitle', 'recording.fallbackMeetingLostBodyUnnamed');
    case 'camera':
      return texts('recording.cameraLostTitle', 'recording.cameraLostBody');
    case 'lost':
      return source
        ? texts('recording.fallbackLostTitle', 'recording.fallbackLostBodyNamed', { source })
        : texts('recording.fallbackLostTitle', 'recording.fallbackLostBody');
  }
}
