import { useEffect, useRef } from 'react';
import { useRecording } from '../recording/context';
import { cn } from '../ui/cn';
import { ActiveJobsToast } from './ActiveJobsToast';
import { CudaOfferBanner } from './CudaOfferBanner';
import styles from './notices.module.css';
import { OllamaAutostartToast } from './OllamaAutostartToast';
import { UpdateBanner } from './UpdateBanner';
import { ZoomControl } from './ZoomControl';

const GAP = 8;

/**
 * What floats in the corner of the window. The document knows how much room it takes: pages can be
 * scrolled clear of it, and what else floats there keeps above it.
 */
export function Notices() {
  const corner = useRef<HTMLDivElement>(null);
  const { sessionInfo } = useRecording();
  useEffect(() => {
    const { style } = document.documentElement;
    const observer = new ResizeObserver(([entry]) => {
      const { height } = entry!.contentRect;
      style.setProperty('--notices-room', `${height && height + GAP}px`);
    });
    observer.observe(corner.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <div ref={corner} className={cn(styles.corner, sessionInfo && styles.recording)}>
      <UpdateBanner />
      <CudaOfferBanner />
      <OllamaAutostartToast />
      <ActiveJobsToast />
      <ZoomControl />
    </div>
  );
}
