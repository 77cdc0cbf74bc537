import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { explain } from '../../data/failures';
import { customThemeCss, readStoredTheme, themeAttributes } from '../../data/theme';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { useKept, useLatest } from '../recordingHooks';
import styles from './Overlay.module.css';
import {
  cropOf,
  isLargeEnough,
  type Point,
  type Rect,
  rectBetween,
  type Size,
  snapPoint,
} from './region';
import { useTransparentPage } from './useTransparentPage';

/** Lies over a whole display, of which the user chooses what to record. */
export function Overlay() {
  const { t } = useTranslation();
  const { sourceId, error } = useScreenOfWindow();
  const selection = useKept<Rect | null>(null);
  const dragStart = useRef<Point | null>(null);
  const theme = readStoredTheme();
  useTransparentPage();

  /** The main process closes the window. */
  const confirm = (rect: Rect | null) => {
    if (!sourceId) return;
    const crop = rect && cropOf(rect, displaySize());
    invoke('quickRecord:regionSelected', { sourceId, ...(crop && { crop }) }).catch(() => {});
  };
  const cancel = () => void invoke('quickRecord:cancel', {}).catch(() => {});

  const onKey = useLatest((event: KeyboardEvent) => {
    if (event.key === 'Escape') cancel();
    // On a button Enter presses the button.
    const isOnButton = event.target instanceof HTMLButtonElement;
    // Who presses it right after the drag is quicker than the page is drawn.
    if (event.key === 'Enter' && selection.current && !isOnButton) confirm(selection.current);
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKey.current(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, [onKey]);

  const startDrag = (event: PointerEvent<HTMLDivElement>) => {
    if (event.button !== 0 || event.target !== event.currentTarget) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const start = snapPoint(pointOf(event), displaySize());
    dragStart.current = start;
    selection.set({ ...start, width: 0, height: 0 });
  };
  const drag = (event: PointerEvent) => {
    const start = dragStart.current;
    if (start) selection.set(rectBetween(start, pointOf(event), displaySize()));
  };
  const endDrag = () => {
    dragStart.current = null;
  };

  const drawn = selection.value;
  const hint = error
    ? t('overlay.error', { error })
    : t(sourceId ? 'overlay.dragHint' : 'overlay.preparing');
  return (
    <div
      className={styles.region}
      {...themeAttributes({ ...theme, mode: 'dark' }, true)}
      onPointerDown={startDrag}
      onPointerMove={drag}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
    >
      {theme.palette === 'custom' && <style>{customThemeCss(theme.custom)}</style>}
      {drawn && drawn.width > 0 && drawn.height > 0 && <Selection rect={drawn} />}
      <div className={styles.bar}>
        <span>{hint}</span>
        <Button variant="neutral" size="sm" disabled={!sourceId} onClick={() => confirm(null)}>
          {t('overlay.fullScreen')}
        </Button>
        <Button
          variant="primary"
          size="sm"
          disabled={!sourceId || !drawn || !isLargeEnough(drawn)}
          onClick={() => confirm(drawn)}
        >
          {t('common.start')}
        </Button>
        <Button variant="ghost" size="icon-sm" aria-label={t('common.cancel')} onClick={cancel}>
          <Icon name="x" />
        </Button>
      </div>
    </div>
  );
}

const LABEL_HEIGHT = 28;

function Selection({ rect }: { rect: Rect }) {
  const { x, y, width, height } = rect;
  return (
    <div
      className={styles.selection}
      style={{ left: x, top: y, width, height }}
      data-at-top={y < LABEL_HEIGHT || undefined}
    >
      <b>
        {Math.round(width)} × {Math.round(height)}
      </b>
    </div>
  );
}

/** The capture source of the display that this window covers. */
function useScreenOfWindow(): { sourceId: string | null; error: string | null } {
  const { t } = useTranslation();
  const [found, setFound] = useState<{ sourceId: string | null; error: string | null }>({
    sourceId: null,
    error: null,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once, when the window opens
  useEffect(() => {
    const displayId = new URLSearchParams(location.search).get('displayId');
    invoke('recording:listSources', {}).then(
      ({ sources }) => {
        const screens = sources.filter(({ kind }) => kind === 'screen');
        const own = displayId && screens.find(({ id }) => id.includes(`:${displayId}:`));
        const screen = own || screens[0];
        setFound({
          sourceId: screen?.id ?? null,
          error: screen ? null : t('overlay.noScreenSources'),
        });
      },
      (failure) => {
        const { sentence, details } = explain(failure);
        setFound({ sourceId: null, error: sentence ? t(sentence) : details });
      },
    );
  }, []);
  return found;
}

function pointOf({ clientX, clientY }: PointerEvent): Point {
  return { x: clientX, y: clientY };
}

/** The window covers the display, but may be a pixel short of it. */
function displaySize(): Size {
  return { width: screen.width, height: screen.height };
}
