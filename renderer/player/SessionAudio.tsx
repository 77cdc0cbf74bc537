import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import type { MediaClock } from './useMediaClock';

/** Plays a sound out of sight. Another `src` is another sound, which goes on from the same second. */
export function SessionAudio({ src, clock }: { src: string; clock: MediaClock }) {
  const { t } = useTranslation();
  const { reset } = clock;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each sound
  useEffect(() => reset, [src, reset]);
  return (
    <audio
      key={src}
      ref={clock.element}
      src={src}
      preload="metadata"
      {...clock.events}
      onError={() => clock.fail(t('review.audio.loadFailed'))}
    />
  );
}
