import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { sessionFileUrl } from '../../shared/mediaUrl';
import { formatSec } from '../data/format';
import { AudioSourceHint } from './AudioSourceHint';
import { PlayerControls } from './PlayerControls';
import styles from './player.module.css';
import { formatHoldDuration } from './reviewTimeline';
import type { MediaClock } from './useMediaClock';
import type { AudioSource, useSessionReviewAudio } from './useSessionReviewAudio';
import { useSessionReviewFullscreen } from './useSessionReviewFullscreen';
import { useSessionReviewKeys } from './useSessionReviewKeys';
import type { useSessionReviewTimeline } from './useSessionReviewTimeline';
import { VideoStage } from './VideoStage';

export interface InlinePlayerProps {
  sessionId: string;
  clock: MediaClock;
  sound: ReturnType<typeof useSessionReviewAudio>;
  timeline: ReturnType<typeof useSessionReviewTimeline>;
  variant: 'compact' | 'full';
  hasAudio: boolean;
  suggestedSource: AudioSource | undefined;
  isExpanded: boolean;
  onExpandedChange: (isExpanded: boolean) => void;
}

const DOUBLE_CLICK_MS = 220;
const HELD_SHOWN_SEC = 4;

/** The screen of the moment, with the controls over it. */
export function InlinePlayer(props: InlinePlayerProps) {
  const { sessionId, clock, sound, timeline, variant, isExpanded } = props;
  const { t } = useTranslation();
  const player = useRef<HTMLElement>(null);
  const [showsVideo, setShowsVideo] = useState(true);
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const { isFullscreen, showEscHint, toggleFullscreen } = useSessionReviewFullscreen(player);
  useSessionReviewKeys(clock, player, isFullscreen);

  // The first click of two must not stop what plays.
  const click = useRef<ReturnType<typeof setTimeout> | undefined>(undefined);
  const picture = {
    className: styles.picture,
    title: t(clock.isPlaying ? 'review.frame.hintPlaying' : 'review.frame.hintPaused'),
    onClick() {
      clearTimeout(click.current);
      click.current = setTimeout(clock.toggle, DOUBLE_CLICK_MS);
    },
    onDoubleClick() {
      clearTimeout(click.current);
      toggleFullscreen();
    },
  };

  const { current, framePath, videoSegment, screenshots } = timeline;
  const plays = sound.available.mic && sound.available.system && sound.source === 'mixed';
  return (
    <>
      <section
        ref={player}
        className={styles.player}
        data-theme="dark"
        data-expanded={isExpanded || undefined}
        data-fullscreen={isFullscreen || undefined}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: Space and the arrows work on it
        tabIndex={0}
        aria-label={t('review.keys.hint')}
      >
        {showsVideo && videoSegment ? (
          <VideoStage
            {...{ sessionId, ...picture }}
            segment={videoSegment}
            sec={clock.sec}
            isPlaying={clock.isPlaying}
            onError={() => timeline.markBroken(videoSegment.file)}
          />
        ) : current && framePath ? (
          <img
            {...picture}
            crossOrigin="anonymous"
            src={sessionFileUrl(sessionId, framePath)}
            alt={t('review.frame.alt', { time: formatSec(current.screenshot.atSec) })}
            onError={() => timeline.markBroken(framePath)}
          />
        ) : (
          <div {...picture} data-empty>
            {t(screenshots.length > 0 ? 'review.frame.unchanged' : 'review.frame.noScreenshots')}
          </div>
        )}
        {showEscHint && <p className={styles.escape}>{t('review.fullscreen.escHint')}</p>}
        <AudioSourceHint
          isRelevant={plays && clock.isPlaying}
          isMenuOpen={isMenuOpen}
          onOpenMenu={() => setIsMenuOpen(true)}
        />
        <PlayerControls
          {...props}
          {...{ player, isMenuOpen, setIsMenuOpen, isFullscreen, toggleFullscreen }}
          showsVideo={showsVideo}
          onToggleVideo={() => setShowsVideo(!showsVideo)}
        />
      </section>
      {variant === 'full' && current && (
        <p className={styles.stamp}>
          {formatSec(current.screenshot.atSec)}
          {current.heldForSec >= HELD_SHOWN_SEC &&
            ` · ${t('review.frame.unchangedFor', { duration: formatHoldDuration(current.heldForSec) })}`}
        </p>
      )}
    </>
  );
}
