import styles from './RecordingBorder.module.css';
import { useTransparentPage } from './useTransparentPage';

/** The frame around the recorded part of the screen. */
export function RecordingBorder() {
  useTransparentPage();
  return <div className={styles.border} />;
}
