import { useCallback, useEffect, useRef, useState } from 'react';
import type { ChannelOutput } from '../../shared/contracts';
import { sessionFileUrl } from '../../shared/mediaUrl';
import type { TextKey } from '../../shared/translations';
import { invoke } from '../data/bridge';
import { createReader, type Reader } from '../data/reader';
import { oneSession } from '../data/sessionsBus';
import type { MediaClock } from './useMediaClock';

export type AudioSource = 'mic' | 'system' | 'mixed';
type Tracks = ChannelOutput<'audio:ensureConcat'>['available'];

export const SOURCE_KEY = {
  system: 'review.audio.sourceSystem',
  mic: 'review.audio.sourceMic',
  mixed: 'review.audio.sourceMixed',
} as const;

/** What can be chosen, in the order of the menus. */
export function audioSourcesOf({ mic, system }: Tracks): AudioSource[] {
  if (mic && system) return ['system', 'mic', 'mixed'];
  if (system) return ['system'];
  return mic ? ['mic'] : [];
}

/** What the button that plays does, or why it can't. */
export function playKey(clock: MediaClock, { failure }: Pick<Sound, 'failure'>): TextKey {
  if (clock.isReady) return clock.isPlaying ? 'review.audio.pause' : 'review.audio.play';
  return failure || clock.error ? 'review.audio.loadFailed' : 'review.audio.preparing';
}

interface Sound {
  src: string | null;
  source: AudioSource | null;
  available: Tracks;
  failure: unknown;
}

const UNKNOWN: Sound = {
  src: null,
  source: null,
  available: { mic: false, system: false },
  failure: null,
};

/**
 * The recorded sound as one file, and which of its tracks that is; nothing without a session.
 * `suggested` is the track that carries the whole conversation, where both hold it.
 */
export function useSessionReviewAudio(
  sessionId: string | null,
  suggested: AudioSource | undefined,
) {
  const [sound, setSound] = useState(UNKNOWN);
  const wanted = useRef<AudioSource | null>(null);
  const reader = useRef<Reader | null>(null);
  const latestSuggested = useRef(suggested);
  latestSuggested.current = suggested;

  useEffect(() => {
    wanted.current = null;
    setSound(UNKNOWN);
    if (sessionId === null) return;
    let version = 0;
    const load = async () => {
      const source = wanted.current;
      const first = await invoke('audio:ensureConcat', { sessionId, ...(source && { source }) });
      if (source) return { source, ...first };
      const chosen = firstChoice(first.available, latestSuggested.current);
      // Nobody having asked for a track, the answer is the first one there is.
      const answered = first.available.mic ? 'mic' : 'system';
      const answer =
        chosen === answered
          ? first
          : await invoke('audio:ensureConcat', { sessionId, source: chosen });
      return { source: chosen, ...answer };
    };
    const next = createReader(
      load,
      ({ source, relativePath, available, cached }) => {
        wanted.current ??= source;
        // The same name for other sound: it was made anew. Otherwise what plays goes on.
        if (!cached) version += 1;
        const src = `${sessionFileUrl(sessionId, relativePath)}?v=${version}`;
        setSound({ src, source, available, failure: null });
      },
      (failure) => setSound((sound) => ({ ...sound, failure })),
    );
    reader.current = next;
    void next.read();
    const stopListening = oneSession(sessionId)(() => void next.read());
    return () => {
      next.stop();
      stopListening();
    };
  }, [sessionId]);

  const choose = useCallback((source: AudioSource) => {
    wanted.current = source;
    void reader.current?.read();
  }, []);
  return { ...sound, choose };
}

function firstChoice({ mic, system }: Tracks, suggested: AudioSource | undefined): AudioSource {
  if (mic && system) return suggested ?? 'mixed';
  return mic ? 'mic' : 'system';
}
