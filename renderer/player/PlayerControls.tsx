import { type MouseEvent, type RefObject, useState } from 'react';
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
import { useVolume } from './useMediaClock';
import type { AudioSource } from './useSessionReviewAudio';

interface ControlsProps extends InlinePlayerProps {
  player: RefObject<HTMLElement | null>;
  isMenuOpen: boolean;
  setIsMenuOpen: (isOpen: boolean) => void;
  showsVideo: boolean;
  onToggleVideo: () => void;
  isFullscreen: boolean;
  toggleFullscreen: () => void;
}

/** Lie over the lower edge of the picture while the pointer or the keyboard is there. */
export function PlayerControls(props: ControlsProps) {
  const { clock, sound, timeline, variant, hasAudio, isExpanded, isFullscreen } = props;
  const { t } = useTranslation();
  const playTitle = clock.isReady
    ? `${t(clock.isPlaying ? 'review.audio.pause' : 'review.audio.play')} · ${t('review.keys.hint')}`
    : t(sound.failure || clock.error ? 'review.audio.loadFailed' : 'review.audio.preparing');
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
            <Volume clock={clock} />
          </>
        )}
        <time>
          {formatSec(clock.sec)} / {formatSec(timeline.endSec)}
        </time>
        <OptionsMenu {...props} />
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
  const [hoverSec, setHoverSec] = useState<number | null>(null);
  const percent = (sec: number) => `${endSec > 0 ? Math.min(100, (sec / endSec) * 100) : 0}%`;
  const secAt = ({ clientX, currentTarget }: MouseEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    return width > 0 ? Math.min(1, Math.max(0, (clientX - left) / width)) * endSec : 0;
  };
  return (
    // biome-ignore lint/a11y: the arrow keys do the same anywhere on the player
    <div
      className={styles.bar}
      style={{ '--at': percent(clock.sec) }}
      onClick={(event) => clock.seekAndPlay(secAt(event))}
      onMouseMove={(event) => {
        const sec = secAt(event);
        if (event.buttons === 1) clock.seek(sec);
        setHoverSec(sec);
      }}
      onMouseLeave={() => setHoverSec(null)}
    >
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

function Volume({ clock }: Pick<ControlsProps, 'clock'>) {
  const { t } = useTranslation();
  const { volume, isMuted, setVolume, toggleMuted } = useVolume(clock);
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

const SOURCE_KEY = {
  system: 'review.audio.sourceSystem',
  mic: 'review.audio.sourceMic',
  mixed: 'review.audio.sourceMixed',
} as const;

function OptionsMenu({
  player,
  sound,
  timeline: { hasVideo },
  suggestedSource,
  showsVideo,
  onToggleVideo,
  isMenuOpen,
  setIsMenuOpen,
}: ControlsProps) {
  const { t } = useTranslation();
  const { mic, system } = sound.available;
  const sources: AudioSource[] = [];
  if (system) sources.push('system');
  if (mic) sources.push('mic');
  if (mic && system) sources.push('mixed');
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
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
