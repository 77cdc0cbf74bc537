import type { Session } from '../../shared/session';
import type { Transcript } from '../../shared/sessionFiles';
import { VideoNote } from '../store/notes';

// What is left of a session's record and texts when a stretch of its recording is kept.

export interface Window {
  startSec: number;
  /** Infinite: to the end of the recording. */
  endSec: number;
}

/**
 * Pauses are stored in seconds since the start with the earlier pauses in them; a trim is asked for in
 * recorded time, where a pause takes none.
 */
export function trimRecord(
  session: Session,
  { startSec, endSec }: Window,
  lengthSec: number,
): Session {
  const startedAtMs = Date.parse(session.startedAt);
  let pausedSec = 0;
  let droppedSec = 0;
  let keptSec = 0;
  const pauses: NonNullable<Session['pauses']> = [];
  for (const { pausedAtSec, resumedAtSec } of session.pauses ?? []) {
    const atSec = pausedAtSec - pausedSec;
    const durationSec = resumedAtSec === undefined ? 0 : resumedAtSec - pausedAtSec;
    pausedSec += durationSec;
    if (atSec <= startSec) droppedSec += durationSec;
    if (atSec <= startSec || atSec >= endSec) continue;
    const shiftedSec = atSec - startSec + keptSec;
    pauses.push({
      pausedAtSec: shiftedSec,
      ...(resumedAtSec !== undefined && { resumedAtSec: shiftedSec + durationSec }),
    });
    keptSec += durationSec;
  }
  const newStartMs = startedAtMs + 1000 * (startSec + droppedSec);
  return {
    ...session,
    startedAt: new Date(newStartMs).toISOString(),
    endedAt: new Date(newStartMs + 1000 * (lengthSec + keptSec)).toISOString(),
    pauses,
  };
}

/** The cover stays; the picture that it was made from has another name now, or is gone. */
export function trimmedCover(cover: Session['thumbnail'], pictures: Map<string, string>) {
  if (cover?.kind !== 'frame') return cover;
  const screenshotPath = pictures.get(cover.screenshotPath);
  return screenshotPath ? { ...cover, screenshotPath } : ({ kind: 'upload' } as const);
}

export function trimTranscript(transcript: Transcript, { startSec, endSec }: Window): Transcript {
  const shifted = (sec: number) => Math.max(0, Math.min(endSec, sec) - startSec);
  const { utterances, progress } = transcript;
  return {
    ...transcript,
    utterances: utterances
      .filter((one) => one.endSec > startSec && one.startSec < endSec)
      .map((one) => ({ ...one, startSec: shifted(one.startSec), endSec: shifted(one.endSec) })),
    ...(progress && {
      progress: {
        ...progress,
        doneSec: shifted(progress.doneSec),
        totalSec: shifted(progress.totalSec),
      },
    }),
  };
}

/** An item goes only when all that it was drawn from is gone; what the user added cites nothing. */
export function withSources<L extends { items: { sources: string[] }[] }>(
  list: L,
  ids: ReadonlySet<string>,
): L {
  const items = list.items
    .map((item) => ({ ...item, sources: item.sources.filter((id) => ids.has(id)) }))
    .filter((item, index) => item.sources.length > 0 || list.items[index]?.sources.length === 0);
  return { ...list, items };
}

export function trimNotes(text: string, { startSec, endSec }: Window): string {
  const file = JSON.parse(text);
  const notes = VideoNote.array().parse(file.notes);
  return JSON.stringify(
    {
      ...file,
      notes: notes
        .filter(({ seekSec }) => seekSec >= startSec && seekSec < endSec)
        .map((note) => ({ ...note, seekSec: note.seekSec - startSec })),
    },
    null,
    2,
  );
}
