import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import type { MediaClock } from './useMediaClock';

/** Plays a sound out of sight. Another `src` is another sound, which goes on from the same second. */
export function SessionAudio({ src, clock }: { src: string; clock: MediaClock }) {
  const { t } = useTranslation();
  const { reset } = clock;
  const fail = () => clock.fail(t('review.audio.loadFailed'));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each sound
  useEffect(() => reset, [src, reset]);
  return (
    <audio
      key={src}
      ref={clock.element}
      src={src}
      preload="metadata"
      {...clock.events}
      onLoadedMetadata={(event) => {
        // A file without a single sound in it has no length.
        if (Number.isFinite(event.currentTarget.duration)) clock.events.onLoadedMetadata(event);
        else fail();
      }}
      onError={fail}
    />
  );
}
