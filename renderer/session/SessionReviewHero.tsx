import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { sessionFileUrl } from '../../shared/mediaUrl';
import { invoke } from '../data/bridge';
import { nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import type { SessionReviewHeroProps } from './page';
import styles from './SessionReviewHero.module.css';

/** Plays what was recorded, from wherever the page asks for. */
export function SessionReviewHero({
  item: { session, mic, systemAudio },
  effectiveSeek,
  art: { seekFromOverview },
  playerApiRef,
}: SessionReviewHeroProps) {
  const { t } = useTranslation();
  const sessionId = session.id;
  // A continued recording has more sound than was joined before.
  const { value, error } = useLoaded(
    `${sessionId} ${mic.bytes} ${systemAudio.bytes}`,
    () => invoke('audio:ensureConcat', { sessionId }),
    nothing,
  );
  const audio = useRef<HTMLAudioElement>(null);
  const plays = seekFromOverview?.play === true;
  const source = value && sessionFileUrl(sessionId, value.relativePath);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a sound that comes later begins there, too
  useEffect(() => {
    const player = audio.current;
    if (!player || effectiveSeek === undefined) return;
    player.currentTime = effectiveSeek;
    // Refused when another request follows at once.
    if (plays) player.play().catch(() => {});
  }, [effectiveSeek, plays, source]);

  useEffect(() => {
    playerApiRef.current = {
      getCurrentSec: () => audio.current?.currentTime ?? 0,
      seek(sec) {
        if (!audio.current) return;
        audio.current.currentTime = sec;
        audio.current.play().catch(() => {});
      },
    };
    return () => {
      playerApiRef.current = null;
    };
  }, [playerApiRef]);

  return (
    <div className={styles.hero}>
      {error && <FailureLine of={error} />}
      {source && (
        // biome-ignore lint/a11y/useMediaCaption: the transcript stands below
        <audio
          ref={audio}
          src={source}
          controls
          controlsList="nodownload noplaybackrate"
          preload="metadata"
          aria-label={t('session.cover.showPlayer')}
        />
      )}
    </div>
  );
}
