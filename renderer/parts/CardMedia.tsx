import { sessionFileUrl } from '../../shared/mediaUrl';
import styles from './CardMedia.module.css';

/** The pictures of one side of a card; the paths lie in its session's folder. */
export function CardImages({ sessionId, images }: { sessionId: string; images: string[] }) {
  return (
    <span className={styles.images}>
      {images.map((path) => (
        <img key={path} src={sessionFileUrl(sessionId, path)} alt="" />
      ))}
    </span>
  );
}

export function CardAudio({ sessionId, audio }: { sessionId: string; audio: string[] }) {
  return (
    <div className={styles.sounds}>
      {audio.map((path) => (
        // biome-ignore lint/a11y/useMediaCaption: sounds of a deck come without their words
        <audio key={path} src={sessionFileUrl(sessionId, path)} controls preload="none" />
      ))}
    </div>
  );
}
