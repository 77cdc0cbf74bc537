import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { sessionFileUrl } from '../../../shared/mediaUrl';
import { formatSec } from '../../data/format';
import { SessionAudio } from '../../player/SessionAudio';
import { useSessionReviewFullscreen } from '../../player/useSessionReviewFullscreen';
import { VideoStage } from '../../player/VideoStage';
import { useClicks } from '../../ui/clicks';
import { Icon } from '../../ui/Icon';
import { ErrorLine } from '../../ui/messages';
import styles from './clip.module.css';
import { useLectureClip } from './useLectureClip';

/** Plays a recording from the given second on, with what was on the screen then. */
export function LectureClipPlayer({
  sessionId,
  startSec,
}: {
  sessionId: string;
  startSec: number;
}) {
  const { t } = useTranslation();
  const { clock, sound, timeline, durationSec } = useLectureClip(sessionId, startSec);
  const stage = useRef<HTMLDivElement>(null);
  const { isFullscreen, showEscHint, toggleFullscreen } = useSessionReviewFullscreen(stage);
  const toggle = () => (clock.isPlaying ? clock.pause() : clock.play());
  const { clicks } = useClicks(toggle, toggleFullscreen);
  const picture = { className: styles.picture, ...clicks };
  const { videoSegment, framePath } = timeline;
  const playLabel = t(clock.isPlaying ? 'study.clip.pause' : 'study.clip.play');
  return (
    <div>
      {sound.src && <SessionAudio src={sound.src} clock={clock} />}
      <div
        ref={stage}
        className={styles.stage}
        data-theme="dark"
        data-fullscreen={isFullscreen || undefined}
      >
        {showEscHint && <p className={styles.escape}>{t('review.fullscreen.escHint')}</p>}
        {videoSegment ? (
          <VideoStage
            {...{ sessionId, ...picture }}
            segment={videoSegment}
            sec={clock.sec}
            isPlaying={clock.isPlaying}
            onError={() => timeline.markBroken(videoSegment.file)}
          />
        ) : framePath ? (
          <img
            {...picture}
            crossOrigin="anonymous"
            src={sessionFileUrl(sessionId, framePath)}
            alt=""
          />
        ) : (
          <div {...picture}>
            {timeline.isLoaded && (
              <>
                <Icon name="volume" />
                {t('study.clip.audioOnly')}
              </>
            )}
          </div>
        )}
        <div className={styles.controls}>
          <button type="button" title={playLabel} aria-label={playLabel} onClick={toggle}>
            <Icon
              name={clock.isPlaying ? 'pause' : 'play'}
              className={clock.isPlaying ? undefined : 'icon-solid'}
            />
          </button>
          <input
            type="range"
            aria-label={t('study.clip.seek')}
            aria-valuetext={formatSec(clock.sec)}
            min={0}
            max={Math.round(durationSec)}
            value={Math.round(clock.sec)}
            style={{ '--at': `${durationSec > 0 ? (clock.sec / durationSec) * 100 : 0}%` }}
            onChange={({ target }) => clock.seek(Number(target.value))}
          />
          <time>
            {formatSec(clock.sec)} / {formatSec(durationSec)}
          </time>
          <button
            type="button"
            title={t('study.clip.fullscreen')}
            aria-label={t('study.clip.fullscreen')}
            onClick={toggleFullscreen}
          >
            <Icon name={isFullscreen ? 'minimise' : 'maximise'} />
          </button>
        </div>
      </div>
      {Boolean(sound.failure ?? clock.error) && <ErrorLine>{t('study.clip.loadFailed')}</ErrorLine>}
    </div>
  );
}
