import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { useTheme } from '../../data/useTheme';
import { ToolButton } from '../../parts/ToolButton';
import { rescueFocus } from '../../ui/focus';
import { Icon } from '../../ui/Icon';
import { useRecording } from '../context';
import { type Crop, cropOf, readWindowFrame, rectOf } from './pipCrop';
import {
  DEFAULT_WIDTH,
  HEADER_HEIGHT,
  isLarge,
  LARGE_WIDTH,
  MAX_WIDTH,
  MIN_WIDTH,
  moved,
  type PipPlace,
  placeOnPage,
  type Rect,
  resized,
  switchedSize,
} from './pipPlace';
import { youtubeEmbedUrl } from './videoLink';
import styles from './YoutubePipOverlay.module.css';

const KEY_STEP = 24;
/** As wide in the window's picture at any zoom: the recording looks there for the lines around the video. */
const LINE_PIXELS = 3;

/** A lecture of the video site, which plays on over every page. */
export function YoutubePipOverlay({
  videoId,
  title,
  startSec,
  ownsRecording = false,
  lockGeometry = false,
  initialLarge = false,
  onClose,
}: {
  videoId: string;
  title: string;
  startSec?: number;
  ownsRecording?: boolean;
  lockGeometry?: boolean;
  initialLarge?: boolean;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { palette } = useTheme();
  const { recording, starting, paused, stop } = useRecording();
  const area = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);
  const page = useArea(area);
  const [place, setPlace] = useState<PipPlace>({
    width: initialLarge ? LARGE_WIDTH : DEFAULT_WIDTH,
    at: null,
  });
  const rect = placeOnPage(place, page);
  const recorded = useRecordedPlace(frame, lockGeometry);
  const { left, top, width, height } = recorded ? withHeader(recorded, page.top) : rect;

  useEndOf(ownsRecording, recording, onClose);
  // Who closes it by keyboard goes on with the page.
  useEffect(() => () => void setTimeout(rescueFocus), []);

  const close = () => {
    if (ownsRecording && (recording || starting)) {
      stop().catch((error) => console.warn('[lecture] the recording could not be stopped:', error));
    }
    onClose();
  };

  const moveHandle = useDrag<{ x: number; y: number }>({
    begin: ({ clientX, clientY }) => ({ x: clientX - rect.left, y: clientY - rect.top }),
    move: ({ clientX, clientY }, { x, y }) =>
      setPlace(moved(place, clientX - x, clientY - y, page)),
  });
  const moveByKey = (event: KeyboardEvent) => {
    const [right, down] = ARROWS[event.key] ?? [];
    if (right === undefined || down === undefined) return;
    event.preventDefault();
    setPlace(moved(place, rect.left + right * KEY_STEP, rect.top + down * KEY_STEP, page));
  };
  const closeTitle = t(ownsRecording && recording ? 'studyYoutube.closeStop' : 'common.close');
  const sizeTitle = t(isLarge(place) ? 'studyYoutube.sizeSmall' : 'studyYoutube.sizeLarge');
  return (
    <div ref={area} className={styles.area}>
      <section
        data-yt-pip
        // Below they would lie on the video, and be recorded with it.
        data-titles="top"
        data-recorded={lockGeometry || undefined}
        className={styles.box}
        data-theme="dark"
        data-palette={palette}
        aria-label={title}
        style={{ left, top, width, height, '--line': `${LINE_PIXELS / devicePixelRatio}px` }}
      >
        <header
          className={lockGeometry ? undefined : styles.handle}
          title={lockGeometry ? t('studyYoutube.lockedWhileVideo') : undefined}
          {...(!lockGeometry && moveHandle)}
        >
          {lockGeometry ? (
            <Icon name="lock" />
          ) : (
            <button
              type="button"
              data-grip
              className={styles.grip}
              aria-label={t('studyYoutube.move')}
              onKeyDown={moveByKey}
            >
              <Icon name="grip" />
            </button>
          )}
          <b>{title}</b>
          {recording && (
            <span className={styles.badge} data-paused={paused || undefined}>
              {t('studyYoutube.recBadge')}
            </span>
          )}
          {!lockGeometry && (
            <ToolButton
              icon={isLarge(place) ? 'minimise' : 'maximise'}
              title={sizeTitle}
              onClick={() => setPlace(switchedSize(place, page))}
            />
          )}
          <ToolButton icon="x" title={closeTitle} onClick={close} />
        </header>
        <iframe
          ref={frame}
          src={youtubeEmbedUrl(videoId, startSec)}
          title={title}
          // Elsewhere it would play past the recording.
          allow={`autoplay; encrypted-media${lockGeometry ? '' : '; picture-in-picture; fullscreen'}`}
          sandbox="allow-scripts allow-same-origin allow-presentation"
        />
        {!lockGeometry &&
          (['left', 'right'] as const).map((edge) => (
            <Corner
              key={edge}
              edge={edge}
              width={rect.width}
              onResize={(from, byPixels) => setPlace(resized(from, edge, byPixels, page))}
              place={place}
            />
          ))}
      </section>
    </div>
  );
}

const ARROWS: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** A lower corner, to be drawn or moved with the arrow keys. */
function Corner({
  edge,
  width,
  place,
  onResize,
}: {
  edge: 'left' | 'right';
  width: number;
  place: PipPlace;
  onResize: (from: PipPlace, byPixels: number) => void;
}) {
  const { t } = useTranslation();
  const handle = useDrag<{ from: PipPlace; x: number }>({
    begin: ({ clientX }) => ({ from: place, x: clientX }),
    move: ({ clientX }, { from, x }) => onResize(from, clientX - x),
  });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a corner that can be drawn is no <hr>
    <div
      role="separator"
      tabIndex={0}
      aria-label={t('studyYoutube.resize')}
      aria-valuenow={Math.round(width)}
      aria-valuemin={MIN_WIDTH}
      aria-valuemax={MAX_WIDTH}
      className={styles.corner}
      data-edge={edge}
      onKeyDown={(event) => {
        const right = ARROWS[event.key]?.[0];
        if (!right) return;
        event.preventDefault();
        onResize(place, right * KEY_STEP);
      }}
      {...handle}
    />
  );
}

/** Follows the pointer from where it went down, also over the video, until it goes up. */
function useDrag<Start>({
  begin,
  move,
}: {
  begin: (event: PointerEvent) => Start;
  move: (event: PointerEvent, start: Start) => void;
}) {
  const start = useRef<Start | null>(null);
  const end = () => {
    start.current = null;
  };
  return {
    onPointerDown: (event: PointerEvent) => {
      const isOnButton = (event.target as Element).closest('button:not([data-grip])');
      if (event.button !== 0 || isOnButton) return;
      start.current = begin(event);
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove: (event: PointerEvent) => {
      if (start.current) move(event, start.current);
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
}

/** The page without the menu bar above it. */
function useArea(area: RefObject<HTMLElement | null>): Rect {
  const [rect, setRect] = useState<Rect>({
    left: 0,
    top: 0,
    width: innerWidth,
    height: innerHeight,
  });
  useLayoutEffect(() => {
    const element = area.current!;
    const read = () => setRect(element.getBoundingClientRect());
    read();
    const observer = new ResizeObserver(read);
    observer.observe(element);
    return () => observer.disconnect();
  }, [area]);
  return rect;
}

/** A recorded frame stays in the same part of the window's picture, whatever becomes of the window. */
function useRecordedPlace(
  frame: RefObject<HTMLIFrameElement | null>,
  isRecorded: boolean,
): Rect | null {
  const [rect, setRect] = useState<Rect | null>(null);
  useEffect(() => {
    if (!isRecorded) return;
    let crop: Crop | null = null;
    const follow = async () => {
      const window = await readWindowFrame();
      if (!frame.current) return;
      if (crop) setRect(rectOf(crop, window));
      else crop = cropOf(frame.current.getBoundingClientRect(), window);
    };
    const onResize = () => void follow().catch(() => {});
    onResize();
    addEventListener('resize', onResize);
    return () => removeEventListener('resize', onResize);
  }, [frame, isRecorded]);
  return rect;
}

function withHeader({ left, top, width, height }: Rect, pageTop: number): Rect {
  return { left, top: top - HEADER_HEIGHT - pageTop, width, height: height + HEADER_HEIGHT };
}

/** Closes the player when the recording that was started for it has ended. */
function useEndOf(ownsRecording: boolean, isRecording: boolean, onClose: () => void): void {
  const hasBegun = useRef(false);
  useEffect(() => {
    if (!ownsRecording) return;
    if (isRecording) hasBegun.current = true;
    else if (hasBegun.current) onClose();
  }, [ownsRecording, isRecording, onClose]);
}
