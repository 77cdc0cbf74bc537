import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import styles from './notices.module.css';

const MIN = 0.5;
const MAX = 2;
const STEP = 0.1;
const PER_WHEEL_UNIT = 0.005;
const SEND_DELAY_MS = 24;

/** Control with the wheel zooms the window; the small control shows only while it is zoomed. */
export function ZoomControl() {
  const { t } = useTranslation();
  const [factor, setFactor] = useState(1);
  const latest = useRef(1);
  const pending = useRef<ReturnType<typeof setTimeout>>(undefined);

  const show = useCallback((next: number) => {
    latest.current = next;
    setFactor(next);
  }, []);

  /** Only the last value of a burst is sent. */
  const change = useCallback(
    (next: number) => {
      const clamped = clamp(next);
      show(clamped);
      clearTimeout(pending.current);
      pending.current = setTimeout(() => {
        pending.current = undefined;
        invoke('ui:setZoomFactor', { factor: toHundredths(clamped) }).catch(() => {});
      }, SEND_DELAY_MS);
    },
    [show],
  );

  useEffect(() => {
    const read = () => {
      const before = latest.current;
      invoke('ui:getZoomFactor', {}).then(
        (reply) => {
          // What the user does at this moment counts, and small steps of a wheel add up.
          if (pending.current || latest.current !== before) return;
          if (reply.factor !== toHundredths(before)) show(reply.factor);
        },
        () => {},
      );
    };
    // The application menu zooms too.
    let ratio = devicePixelRatio;
    const readWhenZoomed = () => {
      if (ratio !== devicePixelRatio) read();
      ratio = devicePixelRatio;
    };
    read();
    window.addEventListener('resize', readWhenZoomed);
    return () => window.removeEventListener('resize', readWhenZoomed);
  }, [show]);

  useEffect(() => {
    const zoomByWheel = (event: WheelEvent) => {
      // Handled already: a part of the page zooms itself.
      if (!event.ctrlKey || event.defaultPrevented) return;
      event.preventDefault();
      change(latest.current - event.deltaY * PER_WHEEL_UNIT);
    };
    window.addEventListener('wheel', zoomByWheel, { passive: false });
    return () => window.removeEventListener('wheel', zoomByWheel);
  }, [change]);

  if (Math.abs(factor - 1) < 0.01) return null;
  const press = (next: number) => change(toHundredths(next));
  return (
    <div className={styles.zoom}>
      <button
        title={t('zoom.out')}
        type="button"
        aria-label={t('zoom.out')}
        onClick={() => press(factor - STEP)}
      >
        −
      </button>
      <button title={t('zoom.reset')} type="button" onClick={() => press(1)}>
        {Math.round(factor * 100)}%
      </button>
      <button
        title={t('zoom.in')}
        type="button"
        aria-label={t('zoom.in')}
        onClick={() => press(factor + STEP)}
      >
        +
      </button>
    </div>
  );
}

function clamp(factor: number): number {
  return Math.min(MAX, Math.max(MIN, factor));
}

function toHundredths(factor: number): number {
  return Math.round(factor * 100) / 100;
}
