import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import styles from './CameraPreview.module.css';
import { openCamera } from './openCamera';

/** The camera's live picture, as in a mirror. A camera that can't be opened shows nothing. */
export function CameraPreview({ deviceId, paused }: { deviceId?: string; paused: boolean }) {
  const { t } = useTranslation();
  const video = useRef<HTMLVideoElement>(null);
  const [hasFailed, setHasFailed] = useState(false);

  useEffect(() => {
    setHasFailed(false);
    const opening = openCamera(deviceId);
    let isWanted = true;
    opening.then(
      (stream) => {
        if (!isWanted || !video.current) return;
        video.current.srcObject = stream;
        video.current.play().catch(() => {});
      },
      () => isWanted && setHasFailed(true),
    );
    return () => {
      isWanted = false;
      opening.then(
        (stream) => {
          for (const track of stream.getTracks()) track.stop();
        },
        () => {},
      );
    };
  }, [deviceId]);

  if (hasFailed) return null;
  return (
    <div className={styles.preview} data-theme="dark" data-paused={paused || undefined}>
      <video ref={video} muted playsInline />
      <span>
        <i />
        {t('recording.cameraPreviewLabel')}
      </span>
    </div>
  );
}
