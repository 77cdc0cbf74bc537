import { useCallback, useEffect, useMemo, useState } from 'react';
import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { sessionFileUrl } from '../../shared/mediaUrl';
import type { TimelineEvent } from '../../shared/sessionFiles';
import { invoke } from '../data/bridge';
import { createReader } from '../data/reader';
import { oneSession } from '../data/sessionsBus';
import { useLatest } from '../data/useLatest';
import { useLoaded } from '../data/useLoaded';
import {
  indexAt,
  markersOf,
  type Pause,
  type Screenshot,
  screenshotAt,
  shownLength,
  videoSegmentAt,
} from './reviewTimeline';

const NO_EVENTS: TimelineEvent[] = [];
const NONE: never[] = [];

/** What the recording holds, and what of it belongs to the second that the clock shows. */
export function useSessionReviewTimeline({
  sessionId,
  transcript,
  tasks = NONE,
  decisions = NONE,
  isPrimary,
  totalSec,
  audioSec,
  sec,
}: {
  sessionId: string;
  transcript: TranscriptWire | null;
  tasks?: TaskItemWire[];
  decisions?: DecisionWire[];
  /** Tasks and decisions are those of the primary reading. */
  isPrimary: boolean;
  totalSec: number;
  audioSec: number;
  sec: number;
}) {
  const { value, error } = useLoaded(
    sessionId,
    async () => {
      const [{ timeline }, { manifest }] = await Promise.all([
        invoke('timeline:get', { sessionId }),
        // Without the video there are still its pictures.
        invoke('video:getManifest', { sessionId }).catch(() => ({ manifest: null })),
      ]);
      return { events: timeline?.events ?? null, segments: manifest?.segments ?? NONE };
    },
    oneSession(sessionId),
  );
  const events = value?.events ?? NO_EVENTS;
  /** Files that can't be shown. */
  const [broken, setBroken] = useState<ReadonlySet<string>>(new Set());
  const markBroken = useCallback(
    (path: string) => setBroken((known) => (known.has(path) ? known : new Set([...known, path]))),
    [],
  );
  const segments = useMemo(
    () => (value?.segments ?? NONE).filter(({ file }) => !broken.has(file)),
    [value, broken],
  );
  const screenshots = useMemo(
    () => events.filter((event): event is Screenshot => event.kind === 'screenshot'),
    [events],
  );
  const pauses = useMemo(
    () => events.filter((event): event is Pause => event.kind === 'pause'),
    [events],
  );
  const markers = useMemo(
    () => markersOf({ events: isPrimary ? events : NO_EVENTS, transcript, tasks, decisions }),
    [events, transcript, tasks, decisions, isPrimary],
  );
  const utterances = transcript?.utterances ?? NONE;
  const endSec = useMemo(
    () => shownLength(totalSec, { audioSec, screenshots, utterances, segments }),
    [totalSec, audioSec, screenshots, utterances, segments],
  );

  const current = screenshotAt(screenshots, sec, broken);
  return {
    isLoaded: value !== undefined,
    hasTimeline: value?.events !== null,
    error: value ? undefined : error,
    screenshots,
    pauses,
    markers,
    utterances,
    utteranceIndex: indexAt(utterances, sec, ({ startSec }) => startSec),
    hasVideo: segments.length > 0,
    videoSegment: videoSegmentAt(segments, sec, endSec, screenshots.length > 0),
    endSec,
    current,
    framePath: useLoadedFrame(sessionId, current?.screenshot.path ?? null, markBroken),
    markBroken,
  };
}

/**
 * The picture that was shown stays until the next one has loaded, so that nothing flickers. One loads at
 * a time, and the newest is next: a drag over hundreds of them shows what it can, and none too late.
 */
function useLoadedFrame(
  sessionId: string,
  path: string | null,
  onBroken: (path: string) => void,
): string | null {
  const [shown, setShown] = useState(path);
  const wanted = useLatest({ sessionId, path });
  const [frames] = useState(() =>
    createReader(
      async () => {
        const { sessionId, path } = wanted.current;
        return { path, isWhole: path === null || (await loads(sessionFileUrl(sessionId, path))) };
      },
      ({ path, isWhole }) => (isWhole || path === null ? setShown(path) : onBroken(path)),
    ),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: each picture is loaded
  useEffect(() => void frames.read(), [frames, path]);
  return path && (shown ?? path);
}

async function loads(url: string): Promise<boolean> {
  const probe = new Image();
  // As the frame itself asks for it, or it would be fetched twice.
  probe.crossOrigin = 'anonymous';
  probe.src = url;
  return probe.decode().then(
    () => true,
    () => false,
  );
}
