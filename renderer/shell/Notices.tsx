import { useEffect, useRef } from 'react';
import { ActiveJobsToast } from './ActiveJobsToast';
import styles from './notices.module.css';
import { OllamaAutostartToast } from './OllamaAutostartToast';
import { UpdateBanner } from './UpdateBanner';
import { ZoomControl } from './ZoomControl';

/**
 * What floats in the corner of the window. The document knows its height: pages can be scrolled clear of
 * it, and what else floats there keeps above it.
 */
export function Notices() {
  const corner = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { style } = document.documentElement;
    const observer = new ResizeObserver(([entry]) =>
      style.setProperty('--notices-height', `${entry!.contentRect.height}px`),
    );
    observer.observe(corner.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={corner} className={styles.corner}>
      <UpdateBanner />
      <OllamaAutostartToast />
      <ActiveJobsToast />
      <ZoomControl />
    </div>
  );
}
