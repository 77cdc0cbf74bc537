import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Session } from '../../shared/session';
import {
  type Decision,
  parseSessionFile,
  type SessionFile,
  type SessionFileName,
  serializeSessionFile,
  type TaskItem,
  type Timeline,
  type TimelineEvent,
  type Utterance,
} from '../../shared/sessionFiles';
import { atomicWriteFile } from '../core/files';
import { joinNext } from '../core/sharedWork';
import { sessionDir } from './foundations';

/** Builds `timeline.json` from the session's other files. One that is missing or invalid adds no events. */
export async function buildTimeline(sessionId: string): Promise<Timeline> {
  const path = timelinePath(sessionId);
  // The last build that starts also writes last, and a burst of edits costs two.
  return joinNext(path, async () => {
    const [session, transcript, tasks, decisions, screenshots] = await Promise.all([
      readIfValid(sessionId, 'session.json'),
      readIfValid(sessionId, 'transcript.json'),
      readIfValid(sessionId, 'tasks.json'),
      readIfValid(sessionId, 'decisions.json'),
      screenshotNames(sessionId),
    ]);
    const timeline: Timeline = {
      schemaVersion: 1,
      sessionId,
      events: timelineEvents({
        session,
        utterances: transcript?.utterances ?? [],
        tasks: tasks?.items ?? [],
        decisions: decisions?.items ?? [],
        screenshots,
      }),
    };
    await atomicWriteFile(path, serializeSessionFile('timeline.json', timeline));
    return timeline;
  });
}

/** Builds the timeline when there is none, or a damaged one; null when that fails. */
export async function readTimeline(sessionId: string): Promise<Timeline | null> {
  const path = timelinePath(sessionId);
  let timeline: Timeline;
  try {
    timeline = parseSessionFile('timeline.json', await readFile(path, 'utf8'));
  } catch {
    return buildTimeline(sessionId).catch(() => null);
  }
  if (!timeline.events.some((event) => event.kind === 'screenshot')) return timeline;
  const present = new Set((await screenshotNames(sessionId)).map(screenshotPath));
  return {
    ...timeline,
    events: timeline.events.filter(
      (event) => event.kind !== 'screenshot' || present.has(event.path),
    ),
  };
}

interface Sources {
  session: Pick<Session, 'pauses' | 'screenshotIntervalSec'> | null;
  utterances: Utterance[];
  tasks: TaskItem[];
  decisions: Decision[];
  screenshots: string[];
}

/** In recorded time. Events at the same time keep the order in which they are put together here. */
export function timelineEvents(sources: Sources): TimelineEvent[] {
  const { session, utterances, tasks, decisions, screenshots } = sources;
  const starts = new Map(utterances.map((utterance) => [utterance.id, utterance.startSec]));
  const events: TimelineEvent[] = pauseEvents(session?.pauses ?? []);
  for (const { id, startSec } of utterances) {
    events.push({ kind: 'utterance', atSec: startSec, utteranceId: id });
  }
  for (const name of screenshots) {
    const atSec = Number.parseInt(name, 10) * (session?.screenshotIntervalSec ?? 1);
    events.push({ kind: 'screenshot', atSec, path: screenshotPath(name) });
  }
  for (const task of tasks) {
    const atSec = earliest(task.sources, starts);
    if (atSec !== null) events.push({ kind: 'task', atSec, taskId: task.id });
  }
  for (const decision of decisions) {
    const atSec = earliest(decision.sources, starts);
    if (atSec !== null) events.push({ kind: 'decision', atSec, decisionId: decision.id });
  }
  return events.sort((a, b) => a.atSec - b.atSec);
}

/** `pauses` are stored in wall-clock seconds; the time between pause and resume was not recorded. */
function pauseEvents(pauses: NonNullable<Session['pauses']>): TimelineEvent[] {
  let pausedSec = 0;
  return pauses.map(({ pausedAtSec, resumedAtSec }) => {
    const atSec = Math.max(0, pausedAtSec - pausedSec);
    if (resumedAtSec === undefined) return { kind: 'pause', atSec };
    const durationSec = Math.max(0, resumedAtSec - pausedAtSec);
    pausedSec += durationSec;
    return { kind: 'pause', atSec, durationSec };
  });
}

function earliest(sources: string[], starts: Map<string, number>): number | null {
  const found = sources.map((id) => starts.get(id)).filter((startSec) => startSec !== undefined);
  return found.length > 0 ? Math.min(...found) : null;
}

async function screenshotNames(sessionId: string): Promise<string[]> {
  const names = await readdir(join(sessionDir(sessionId), 'screenshots')).catch(() => []);
  return names
    .filter((name) => /^\d+\.jpg$/.test(name))
    .sort((a, b) => Number.parseInt(a, 10) - Number.parseInt(b, 10));
}

/** With "/" on every platform, since the windows put it into addresses. */
function screenshotPath(name: string): string {
  return `screenshots/${name}`;
}

async function readIfValid<F extends SessionFileName>(
  sessionId: string,
  file: F,
): Promise<SessionFile<F> | null> {
  try {
    return parseSessionFile(file, await readFile(join(sessionDir(sessionId), file), 'utf8'));
  } catch {
    return null;
  }
}

function timelinePath(sessionId: string): string {
  return join(sessionDir(sessionId), 'timeline.json');
}
