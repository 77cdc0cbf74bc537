import { useTranslation } from 'react-i18next';
import { sessionFileUrl } from '../../shared/mediaUrl';
import { formatSec, withOwnKeys } from '../data/format';
import styles from './cinema.module.css';
import type { CinemaProps } from './SessionCinema';
import { useCinemaZoom } from './useCinemaZoom';
import { useFaceTagging } from './useFaceTagging';
import { VideoStage } from './VideoStage';

/** The picture as large as it goes; it can be enlarged further, and people on it named. */
export function CinemaStage({ sessionId, clock, timeline, showsVideo }: CinemaProps) {
  const { t } = useTranslation();
  const { current, framePath, utterances, utteranceIndex } = timeline;
  const segment = showsVideo ? timeline.videoSegment : null;
  const picture = segment?.file ?? framePath;
  const zoom = useCinemaZoom(picture);
  const isEnlarged = zoom.zoom > 1;
  const tagging = useFaceTagging({
    ...{ sessionId, clock, picture },
    screenshotPath: framePath,
  });
  const subtitle = utterances[utteranceIndex]?.text;
  const hint = withOwnKeys(
    t(clock.isPlaying ? 'review.cinema.frameHintPlaying' : 'review.cinema.frameHintPaused'),
  );
  return (
    <>
      <div
        className={styles.stage}
        data-enlarged={(isEnlarged && !segment) || undefined}
        data-tagging={(tagging.isKeyHeld && (segment || !isEnlarged)) || undefined}
        {...zoom.stage}
      >
        {segment ? (
          <VideoStage
            {...{ sessionId, segment }}
            sec={clock.sec}
            isPlaying={clock.isPlaying}
            onClick={(event) => tagging.tagAt(event) || clock.toggle()}
            onContextMenu={tagging.openMenu}
            onError={() => timeline.markBroken(segment.file)}
          />
        ) : current && framePath ? (
          // biome-ignore lint/a11y: the keys do the same anywhere in the cinema
          <img
            crossOrigin="anonymous"
            draggable={false}
            src={sessionFileUrl(sessionId, framePath)}
            alt={t('review.frame.alt', { time: formatSec(current.screenshot.atSec) })}
            title={isEnlarged ? t('review.cinema.frameHintZoomed') : `${hint} · ${tagging.hint}`}
            style={{
              transform: zoom.transform,
              transitionDuration: zoom.isDragging ? '0s' : undefined,
            }}
            onError={() => timeline.markBroken(framePath)}
            onClick={(event) => {
              if (event.currentTarget.naturalWidth === 0 || zoom.hasMoved()) return;
              // Enlarged, a face could lie half outside the stage.
              if (isEnlarged && tagging.isTagClick(event)) return;
              if (!tagging.tagAt(event)) clock.toggle();
            }}
            onContextMenu={(event) => {
              event.preventDefault();
              if (!isEnlarged) tagging.openMenu(event);
            }}
          />
        ) : (
          <p>{t('review.frame.unchanged')}</p>
        )}
        {isEnlarged && !segment && (
          <div className={styles.zoom} onPointerDown={(event) => event.stopPropagation()}>
            <button type="button" title={t('review.cinema.zoomOut')} onClick={zoom.zoomOut}>
              −
            </button>
            <span>{zoom.zoom.toFixed(1)}×</span>
            <button type="button" title={t('review.cinema.zoomIn')} onClick={zoom.zoomIn}>
              +
            </button>
            <button type="button" title={t('review.cinema.zoomReset')} onClick={zoom.reset}>
              {t('review.cinema.zoomFit')}
            </button>
          </div>
        )}
        {subtitle && (
          <p className={styles.subtitle}>
            <span>{subtitle}</span>
          </p>
        )}
      </div>
      {tagging.layers}
    </>
  );
}
