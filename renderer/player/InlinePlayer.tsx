import { type MouseEvent, memo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { sessionFileUrl } from '../../shared/mediaUrl';
import { formatDuration, formatSec } from '../data/format';
import { useTheme } from '../data/useTheme';
import { useClicks } from '../ui/clicks';
import { AudioSourceHint } from './AudioSourceHint';
import type { FrameElement } from './frameElement';
import { PlayerControls } from './PlayerControls';
import styles from './player.module.css';
import { useFaceTagging } from './useFaceTagging';
import type { MediaClock, Volume } from './useMediaClock';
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
  volume: Volume;
  showsVideo: boolean;
  onToggleVideo: () => void;
  /** The cinema lies over it. */
  isCovered: boolean;
  onOpenCinema: () => void;
}

const HELD_SHOWN_SEC = 4;

/** The screen of the moment, with the controls over it. While nobody sees it, it doesn't follow. */
export const InlinePlayer = memo(
  InlinePlayerInSight,
  (before, after) => before.isCovered && after.isCovered,
);

function InlinePlayerInSight(props: InlinePlayerProps) {
  const { sessionId, clock, sound, timeline, variant, isExpanded, showsVideo, isCovered } = props;
  const { t } = useTranslation();
  const { palette } = useTheme();
  const player = useRef<HTMLElement>(null);
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const { isFullscreen, showEscHint, toggleFullscreen } = useSessionReviewFullscreen(player);
  useSessionReviewKeys(clock, player, isFullscreen);

  const { clicks, forgetClick } = useClicks(clock.toggle, toggleFullscreen);
  const { current, framePath, screenshots } = timeline;
  const segment = showsVideo ? timeline.videoSegment : null;
  const tagging = useFaceTagging({
    ...{ sessionId, clock },
    picture: isCovered ? null : (segment?.file ?? framePath),
    screenshotPath: framePath,
  });
  const hint = t(clock.isPlaying ? 'review.frame.hintPlaying' : 'review.frame.hintPaused');
  const screen = { className: styles.picture, ...clicks };
  const picture = {
    ...screen,
    title: `${hint} · ${tagging.hint}`,
    onClick(event: MouseEvent<FrameElement>) {
      if (tagging.tagAt(event)) forgetClick();
      else clicks.onClick();
    },
    onContextMenu: tagging.openMenu,
  };

  const plays = sound.available.mic && sound.available.system && sound.source === 'mixed';
  return (
    <>
      <section
        ref={player}
        className={styles.player}
        data-theme="dark"
        data-palette={palette}
        data-tagging={tagging.isKeyHeld || undefined}
        data-expanded={isExpanded || undefined}
        data-fullscreen={isFullscreen || undefined}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: Space and the arrows work on it
        tabIndex={0}
        aria-label={t('review.keys.hint')}
      >
        {segment ? (
          <VideoStage
            {...{ sessionId, ...picture }}
            segment={segment}
            sec={clock.sec}
            isPlaying={clock.isPlaying && !isCovered}
            onError={() => timeline.markBroken(segment.file)}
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
          <div {...screen} data-empty>
            {t(screenshots.length > 0 ? 'review.frame.unchanged' : 'review.frame.noScreenshots')}
          </div>
        )}
        {showEscHint && <p className={styles.escape}>{t('review.fullscreen.escHint')}</p>}
        <AudioSourceHint
          isRelevant={plays && clock.isPlaying && !isCovered}
          isMenuOpen={isMenuOpen}
          onOpenMenu={() => setIsMenuOpen(true)}
        />
        <PlayerControls
          {...props}
          {...{ player, isMenuOpen, setIsMenuOpen, isFullscreen, toggleFullscreen }}
          onOpenCinema={() => {
            if (isFullscreen) toggleFullscreen();
            props.onOpenCinema();
          }}
        />
      </section>
      {/* On the whole screen nothing outside the player is to be seen. */}
      {createPortal(tagging.layers, (isFullscreen && player.current) || document.body)}
      {variant === 'full' && current && (
        <p className={styles.stamp}>
          {formatSec(current.screenshot.atSec)}
          {current.heldForSec >= HELD_SHOWN_SEC &&
            ` · ${t('review.frame.unchangedFor', { duration: formatDuration(current.heldForSec) })}`}
        </p>
      )}
    </>
  );
}
