import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import type { Space } from '../../shared/session';
import { FailureLine } from '../parts/FailureLine';
import { InlinePlayer } from './InlinePlayer';
import { InlineTranscriptList } from './InlineTranscriptList';
import styles from './player.module.css';
import type { PlayerApi } from './playerApi';
import { SessionAudio } from './SessionAudio';
import { type CinemaTexts, SessionCinema } from './SessionCinema';
import { useMediaClock, useVolume } from './useMediaClock';
import { useSessionReviewAudio } from './useSessionReviewAudio';
import { useSessionReviewTimeline } from './useSessionReviewTimeline';
import { VideoNotesPanel } from './VideoNotesPanel';

export interface SessionReviewProps {
  sessionId: string;
  transcript: TranscriptWire | null;
  /** The session's length as its page works it out. */
  totalSec: number;
  /** There is sound to play, not only pictures. */
  hasAudio: boolean;
  /** Each new request is an object of its own. */
  seek: { sec: number; play: boolean } | null;
  /** "compact" is the player alone; beside the full one runs the transcript, and it opens the cinema. */
  variant: 'compact' | 'full';
  space: Space;
  /** Of the reading on show. */
  texts: CinemaTexts;
  isPrimaryReading: boolean;
  isExpanded: boolean;
  onExpandedChange: (isExpanded: boolean) => void;
  onCorrectWord?: (word: string) => void;
  playerApiRef?: RefObject<PlayerApi | null>;
}

/** Plays a recording: its sound, and in step with it the screen, the transcript and what came of it. */
export function SessionReview(props: SessionReviewProps) {
  const { sessionId, transcript, totalSec, hasAudio, seek, variant, texts, playerApiRef } = props;
  const { t } = useTranslation();
  const endSec = useRef(totalSec);
  const clock = useMediaClock(seek?.sec ?? 0, endSec);
  const volume = useVolume(clock);
  const [showsVideo, setShowsVideo] = useState(true);
  const [isCinemaOpen, setIsCinemaOpen] = useState(false);
  const closeCinema = useCallback(() => setIsCinemaOpen(false), []);
  const sound = useSessionReviewAudio(
    hasAudio ? sessionId : null,
    transcript?.playbackHint?.source,
  );
  const timeline = useSessionReviewTimeline({
    ...{ sessionId, transcript, totalSec },
    tasks: texts.tasks,
    decisions: texts.decisions,
    isPrimary: props.isPrimaryReading,
    audioSec: clock.durationSec,
    sec: clock.sec,
  });
  endSec.current = timeline.endSec;

  const { seek: goTo, play, seekAndPlay, now } = clock;
  const [done, setDone] = useState<typeof seek>(null);
  useEffect(() => {
    if (!seek || seek === done) return;
    setDone(seek);
    goTo(seek.sec);
    if (seek.play) play();
  }, [seek, done, goTo, play]);

  useEffect(() => {
    if (!playerApiRef) return;
    playerApiRef.current = { getCurrentSec: now, seek: seekAndPlay };
    return () => {
      playerApiRef.current = null;
    };
  }, [playerApiRef, now, seekAndPlay]);

  if (timeline.error) return <FailureLine of={timeline.error} />;
  if (!timeline.isLoaded) return <div className={styles.waiting} />;
  if (totalSec <= 0) return <p className={styles.nothing}>{t('review.timeline.noDuration')}</p>;
  return (
    <div className={styles.review} data-variant={variant}>
      {sound.src && <SessionAudio src={sound.src} clock={clock} />}
      <div>
        <InlinePlayer
          {...{ sessionId, clock, sound, timeline, variant, hasAudio, volume, showsVideo }}
          suggestedSource={transcript?.playbackHint?.source}
          isExpanded={props.isExpanded}
          onExpandedChange={props.onExpandedChange}
          onToggleVideo={() => setShowsVideo(!showsVideo)}
          isCovered={isCinemaOpen}
          onOpenCinema={() => setIsCinemaOpen(true)}
        />
        {hasAudio && Boolean(sound.failure ?? clock.error) && (
          <FailureLine of={sound.failure ?? clock.error} otherwise="review.audio.loadFailed" />
        )}
      </div>
      {variant === 'full' && transcript && (
        <InlineTranscriptList
          transcript={transcript}
          // Nobody sees it follow beneath the cinema.
          currentIndex={isCinemaOpen ? -1 : timeline.utteranceIndex}
          onJump={seekAndPlay}
          onCorrectWord={props.onCorrectWord}
        />
      )}
      {/* Else the page has them in its margin. */}
      {props.space === 'study' && (variant === 'full' || props.isExpanded) && (
        <VideoNotesPanel sessionId={sessionId} currentSec={clock.sec} onSeek={seekAndPlay} />
      )}
      {isCinemaOpen && (
        <SessionCinema
          {...{ sessionId, clock, sound, timeline, transcript, hasAudio, showsVideo, texts }}
          onCorrectWord={props.onCorrectWord}
          onClose={closeCinema}
        />
      )}
    </div>
  );
}
