import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import type { TimelineEvent, VideoSegment } from '../../shared/sessionFiles';
import { workItemStartSec } from '../parts/workItemStartSec';

// What a recording shows at a second of it. Events, utterances and video segments come in their order.

export type Screenshot = Extract<TimelineEvent, { kind: 'screenshot' }>;

export type Pause = Extract<TimelineEvent, { kind: 'pause' }>;

export interface Marker {
  id: string;
  kind: 'task' | 'decision';
  atSec: number;
}

/** The last one that has begun; -1 before the first. */
export function indexAt<T>(items: readonly T[], sec: number, startOf: (item: T) => number): number {
  let low = 0;
  let high = items.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (startOf(items[middle] as T) <= sec) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

/** The newest picture that can be shown; before the first one, or where all are broken, the next. */
export function screenshotAt(
  screenshots: Screenshot[],
  sec: number,
  broken: ReadonlySet<string>,
): { screenshot: Screenshot; heldForSec: number } | null {
  const newest = indexAt(screenshots, sec, ({ atSec }) => atSec);
  const isWhole = ({ path }: Screenshot) => !broken.has(path);
  for (let index = newest; index >= 0; index--) {
    const screenshot = screenshots[index];
    if (screenshot && isWhole(screenshot)) {
      return { screenshot, heldForSec: Math.max(0, sec - screenshot.atSec) };
    }
  }
  const next = screenshots.slice(newest + 1).find(isWhole);
  return next ? { screenshot: next, heldForSec: 0 } : null;
}

/** A finished piece may end a little before its last picture is due. */
const END_TOLERANCE_SEC = 0.5;

/** None where a piece has ended before the next begins: the screenshots go on there. */
export function videoSegmentAt(
  segments: VideoSegment[],
  sec: number,
  endSec: number,
  hasScreenshots: boolean,
): VideoSegment | null {
  const index = indexAt(segments, sec, ({ startSec }) => startSec);
  if (index < 0) return hasScreenshots ? null : (segments[0] ?? null);
  const segment = segments[index];
  if (!segment || sec >= endSec) return null;
  const { startSec, durationSec = Number.POSITIVE_INFINITY } = segment;
  return sec - startSec <= durationSec + END_TOLERANCE_SEC ? segment : null;
}

/** The session's length, or less where the recorded content ends earlier. */
export function shownLength(
  totalSec: number,
  content: {
    audioSec: number;
    screenshots: Screenshot[];
    utterances: TranscriptWire['utterances'];
    segments: VideoSegment[];
  },
): number {
  const endSec = Math.max(
    content.audioSec,
    content.screenshots.at(-1)?.atSec ?? 0,
    content.utterances.at(-1)?.endSec ?? 0,
    ...content.segments.map(({ startSec, durationSec = 0 }) => startSec + durationSec),
  );
  return totalSec > 0 && endSec > 0 ? Math.min(totalSec, endSec) : totalSec;
}

/**
 * Where tasks and decisions stand on the time line. The recording's own events know the items of the
 * primary reading only; those of another reading may have the same ids.
 */
export function markersOf({
  events,
  transcript,
  tasks,
  decisions,
}: {
  events: TimelineEvent[];
  transcript: TranscriptWire | null;
  tasks: TaskItemWire[];
  decisions: DecisionWire[];
}): Marker[] {
  const known = new Map<string, number>();
  for (const event of events) {
    if (event.kind === 'task') known.set(`task ${event.taskId}`, event.atSec);
    if (event.kind === 'decision') known.set(`decision ${event.decisionId}`, event.atSec);
  }
  const place = (kind: Marker['kind'], id: string, sources: string[], texts: string[]) => {
    const atSec = known.get(`${kind} ${id}`) ?? workItemStartSec(transcript, sources, texts);
    return atSec === undefined ? [] : [{ kind, id, atSec }];
  };
  return [
    ...tasks.flatMap(({ id, sources, title, notes = '' }) =>
      place('task', id, sources, [title, notes]),
    ),
    ...decisions.flatMap(({ id, sources, text, rationale = '' }) =>
      place('decision', id, sources, [text, rationale]),
    ),
  ];
}

/** Spread evenly over all of them. */
export function sampled<T>(items: readonly T[], most: number): readonly T[] {
  const step = Math.max(1, Math.ceil(items.length / most));
  return step === 1 ? items : items.filter((_, index) => index % step === 0);
}
