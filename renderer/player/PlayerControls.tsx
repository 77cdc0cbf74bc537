import type { RefObject } from 'react';
import { useTranslation } from 'react-i18next';
import { formatSec } from '../data/format';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from '../ui/DropdownMenu';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import type { InlinePlayerProps } from './InlinePlayer';
import styles from './player.module.css';
import { audioSourcesOf, playKey, SOURCE_KEY } from './useSessionReviewAudio';
import { percentOf, useTimeBar } from './useTimeBar';

interface ControlsProps extends InlinePlayerProps {
  player: RefObject<HTMLElement | null>;
  isMenuOpen: boolean;
  setIsMenuOpen: (isOpen: boolean) => void;
  isFullscreen: boolean;
  toggleFullscreen: () => void;
}

/** Lie over the lower edge of the picture while the pointer or the keyboard is there. */
export function PlayerControls(props: ControlsProps) {
  const { clock, sound, timeline, variant, hasAudio, isExpanded, isFullscreen } = props;
  const { t } = useTranslation();
  const playTitle = t(playKey(clock, sound)) + (clock.isReady ? ` · ${t('review.keys.hint')}` : '');
  return (
    <div className={styles.controls} data-open={props.isMenuOpen || undefined}>
      <TimeBar clock={clock} timeline={timeline} />
      <div className={styles.buttons}>
        {hasAudio && (
          <>
            <ControlButton
              icon={clock.isPlaying ? 'pause' : 'play'}
              title={playTitle}
              disabled={!clock.isReady}
              onClick={clock.toggle}
            />
            <Volume {...props.volume} />
          </>
        )}
        <time>
          {formatSec(clock.sec)} / {formatSec(timeline.endSec)}
        </time>
        <OptionsMenu {...props} />
        {variant === 'full' && (
          <ControlButton
            icon="layout-wide"
            title={t('review.cinema.openFullView')}
            onClick={props.onOpenCinema}
          />
        )}
        {variant === 'compact' && (
          <ControlButton
            icon="theater"
            title={t(isExpanded ? 'review.theater.exit' : 'review.theater.enter')}
            onClick={() => props.onExpandedChange(!isExpanded)}
          />
        )}
        <ControlButton
          icon={isFullscreen ? 'minimise' : 'maximise'}
          title={t(isFullscreen ? 'review.fullscreen.exit' : 'review.fullscreen.enter')}
          onClick={props.toggleFullscreen}
        />
      </div>
    </div>
  );
}

function ControlButton({
  icon,
  title,
  ...props
}: {
  icon: IconName;
  title: string;
  disabled?: boolean;
  onClick?: () => void;
}) {
  return (
    <button type="button" title={title} aria-label={title} {...props}>
      <Icon name={icon} className={icon === 'play' ? 'icon-solid' : undefined} />
    </button>
  );
}

function TimeBar({
  clock,
  timeline: { endSec, markers },
}: Pick<ControlsProps, 'clock' | 'timeline'>) {
  const { t } = useTranslation();
  const { hoverSec, handlers } = useTimeBar(clock, endSec);
  const percent = (sec: number) => percentOf(sec, endSec);
  return (
    <div className={styles.bar} style={{ '--at': percent(clock.sec) }} {...handlers}>
      {markers.map(({ kind, id, atSec }) => {
        const title = t(`review.marker.${kind}`, { time: formatSec(atSec) });
        return (
          <button
            type="button"
            key={`${kind} ${id}`}
            data-kind={kind}
            style={{ '--at': percent(atSec) }}
            title={title}
            aria-label={title}
            tabIndex={-1}
            onClick={(event) => {
              event.stopPropagation();
              clock.seekAndPlay(atSec);
            }}
          />
        );
      })}
      <b />
      {hoverSec !== null && (
        <output style={{ '--at': percent(hoverSec) }}>{formatSec(hoverSec)}</output>
      )}
    </div>
  );
}

function Volume({ volume, isMuted, setVolume, toggleMuted }: ControlsProps['volume']) {
  const { t } = useTranslation();
  const isSilent = isMuted || volume === 0;
  return (
    <span className={styles.volume}>
      <ControlButton
        icon={isSilent ? 'volume-off' : 'volume'}
        title={t(isSilent ? 'review.audio.unmute' : 'review.audio.mute')}
        onClick={toggleMuted}
      />
      <input
        type="range"
        min={0}
        max={1}
        step={0.05}
        value={isMuted ? 0 : volume}
        aria-label={t('review.audio.volume')}
        onChange={({ target }) => setVolume(Number(target.value))}
      />
    </span>
  );
}

function OptionsMenu({
  player,
  sound,
  timeline: { hasVideo },
  suggestedSource,
  showsVideo,
  onToggleVideo,
  isMenuOpen,
  setIsMenuOpen,
  variant,
  onOpenCinema,
}: ControlsProps) {
  const { t } = useTranslation();
  const sources = audioSourcesOf(sound.available);
  if (sources.length === 0 && !hasVideo) return null;
  return (
    <DropdownMenu open={isMenuOpen} onOpenChange={setIsMenuOpen}>
      <DropdownMenuTrigger asChild>
        <button
          type="button"
          title={t('review.playbackOptions')}
          aria-label={t('review.playbackOptions')}
        >
          <Icon name="settings" />
        </button>
      </DropdownMenuTrigger>
      {/* On the whole screen nothing outside the player is to be seen. */}
      <DropdownMenuContent side="top" align="end" container={player.current}>
        {sources.length > 0 && (
          <DropdownMenuLabel>{t('review.audio.sourceLabel')}</DropdownMenuLabel>
        )}
        {sources.map((source) => (
          <DropdownMenuItem
            key={source}
            inset={source !== sound.source}
            onSelect={() => sound.choose(source)}
            title={source === suggestedSource ? t('review.audio.suggestedHelp') : undefined}
          >
            {source === sound.source && <Icon name="check" />}
            <span className="sentence">{t(SOURCE_KEY[source])}</span>
            {source === suggestedSource && <small>{t('review.audio.suggested')}</small>}
          </DropdownMenuItem>
        ))}
        {hasVideo && (
          <DropdownMenuItem onSelect={onToggleVideo}>
            <Icon name={showsVideo ? 'frame' : 'video'} />
            <span className="sentence">
              {t(showsVideo ? 'review.videoToggle.showShots' : 'review.videoToggle.showVideo')}
            </span>
          </DropdownMenuItem>
        )}
        {variant === 'full' && (
          <DropdownMenuItem onSelect={onOpenCinema}>
            <Icon name="layout-wide" />
            {t('review.cinema.openFullView')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
