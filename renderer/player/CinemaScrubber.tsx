import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { formatDuration, formatSec } from '../data/format';
import { Icon } from '../ui/Icon';
import styles from './cinema.module.css';
import { sampled } from './reviewTimeline';
import type { CinemaProps } from './SessionCinema';
import { playKey } from './useSessionReviewAudio';
import { percentOf, useTimeBar } from './useTimeBar';

const MOST_TICKS = 200;

/** The whole recording as a line, with what lies on it. */
export function CinemaScrubber({ clock, sound, timeline, hasAudio }: CinemaProps) {
  const { t } = useTranslation();
  const { endSec } = timeline;
  const { hoverSec, handlers } = useTimeBar(clock, endSec);
  const at = { '--at': percentOf(clock.sec, endSec) };
  const playTitle = t(playKey(clock, sound));
  return (
    <footer className={styles.scrubber}>
      <div>
        {hasAudio && (
          <button
            type="button"
            className={styles.play}
            disabled={!clock.isReady}
            title={playTitle}
            aria-label={playTitle}
            onClick={clock.toggle}
          >
            <Icon
              name={clock.isPlaying ? 'pause' : 'play'}
              className={clock.isPlaying ? undefined : 'icon-solid'}
            />
          </button>
        )}
        <time>
          {formatSec(clock.sec)} / {formatSec(endSec)}
        </time>
      </div>
      <div className={styles.track} {...handlers}>
        {/* Each has the place for itself: of the track, all its marks would be styled anew. */}
        <i className={styles.past}>
          <i style={at} />
        </i>
        <Marks
          screenshots={timeline.screenshots}
          pauses={timeline.pauses}
          markers={timeline.markers}
          endSec={endSec}
          onPlay={clock.seekAndPlay}
        />
        {hoverSec !== null && (
          <i className={styles.hover} style={{ left: percentOf(hoverSec, endSec) }}>
            <b>{formatSec(hoverSec)}</b>
          </i>
        )}
        <i className={styles.playhead} style={at} />
        <i className={styles.now} style={at}>
          <b>
            {clock.isPlaying
              ? t('review.cinema.playingAt', { time: formatSec(clock.sec) })
              : formatSec(clock.sec)}
          </b>
        </i>
      </div>
    </footer>
  );
}

/** They stay while the playhead runs over them. */
const Marks = memo(function Marks({
  screenshots,
  pauses,
  markers,
  endSec,
  onPlay,
}: Pick<CinemaProps['timeline'], 'screenshots' | 'pauses' | 'markers' | 'endSec'> & {
  onPlay: (sec: number) => void;
}) {
  const { t } = useTranslation();
  const at = (sec: number) => ({ left: percentOf(sec, endSec) });
  return (
    <>
      {sampled(screenshots, MOST_TICKS).map(({ path, atSec }) => (
        <i key={path} className={styles.tick} style={at(atSec)} />
      ))}
      {pauses.map(({ atSec, durationSec }) => (
        <i
          key={atSec}
          className={styles.pause}
          style={at(atSec)}
          title={
            durationSec === undefined
              ? t('review.marker.pauseOpen')
              : t('review.marker.pauseFor', { duration: formatDuration(durationSec) })
          }
        />
      ))}
      {markers.map(({ kind, id, atSec }) => {
        const title = t(`review.marker.${kind}`, { time: formatSec(atSec) });
        return (
          <button
            type="button"
            key={`${kind} ${id}`}
            className={styles.marker}
            data-kind={kind}
            style={at(atSec)}
            title={title}
            aria-label={title}
            onClick={(event) => {
              event.stopPropagation();
              onPlay(atSec);
            }}
          />
        );
      })}
    </>
  );
});
