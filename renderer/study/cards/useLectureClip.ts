import { useRef } from 'react';
import { useMediaClock } from '../../player/useMediaClock';
import { useSessionReviewAudio } from '../../player/useSessionReviewAudio';
import { useSessionReviewTimeline } from '../../player/useSessionReviewTimeline';

/** The recording of a session, standing at the moment that a card was drawn from. */
export function useLectureClip(sessionId: string, startSec: number) {
  const endSec = useRef(startSec);
  const clock = useMediaClock(startSec, endSec);
  const sound = useSessionReviewAudio(sessionId, undefined);
  const timeline = useSessionReviewTimeline({
    sessionId,
    transcript: null,
    isPrimary: false,
    // As long as what it holds.
    totalSec: Number.MAX_VALUE,
    audioSec: clock.durationSec,
    sec: clock.sec,
  });
  const hasContent = timeline.endSec < Number.MAX_VALUE;
  const durationSec = Math.max(startSec, hasContent ? timeline.endSec : 0);
  endSec.current = durationSec;
  return { clock, sound, timeline, durationSec };
}
