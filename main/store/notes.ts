import { randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { FloatSeconds, Id, Version } from '../../shared/session';
import { atomicWriteFile, inTurn, readText } from '../core/files';
import {
  changeJson,
  cut,
  emptyWhenMissing,
  isSameList,
  now,
  readJson,
  sessionDir,
} from './foundations';

// ---- The free notes beside a recording (`notes.md`)

const MOST_NOTES_BYTES = 262_144;

export function readNotes(sessionId: string): Promise<string> {
  const path = notesPath(sessionId);
  // In turn, or the text from before a save could be opened and edited after it.
  return inTurn(path, async () => (await readText(path)) ?? '');
}

export async function writeNotes(sessionId: string, text: string): Promise<void> {
  const path = notesPath(sessionId);
  if (typeof text !== 'string') throw new Error('notes must be a string');
  if (Buffer.byteLength(text) > MOST_NOTES_BYTES) {
    throw new Error(`notes exceed ${MOST_NOTES_BYTES} bytes`);
  }
  // In turn, or an earlier save could land after a later one.
  await inTurn(path, () => (text === '' ? rm(path, { force: true }) : atomicWriteFile(path, text)));
}

function notesPath(sessionId: string): string {
  return join(sessionDir(sessionId), 'notes.md');
}

// ---- Notes pinned to a moment of the recording (`notes-timeline.json`)

const MOST_NOTE_CHARS = 4096;

export const VideoNote = z.object({
  id: Id,
  seekSec: FloatSeconds,
  text: z.string().max(MOST_NOTE_CHARS),
  createdAt: z.string(),
  updatedAt: z.string().optional(),
});
export type VideoNote = z.infer<typeof VideoNote>;

export const VideoNotesFile = z.object({
  schemaVersion: Version,
  sessionId: Id,
  notes: z.array(VideoNote),
});

export async function listVideoNotes(sessionId: string): Promise<VideoNote[]> {
  const read = await readJson(videoNotesPath(sessionId), VideoNotesFile);
  return read.state === 'ok' ? bySecond(read.value.notes) : [];
}

export async function addVideoNote(
  sessionId: string,
  seekSec: number,
  text: string,
): Promise<VideoNote> {
  const note: VideoNote = {
    id: `n${randomBytes(6).toString('hex')}`,
    seekSec: Math.max(0, seekSec),
    text: cut(text, MOST_NOTE_CHARS),
    createdAt: now(),
  };
  await changeNotes(sessionId, (notes) => [...notes, note]);
  return note;
}

export function updateVideoNote(
  sessionId: string,
  id: string,
  patch: { text?: string; seekSec?: number },
): Promise<{ ok: true }> {
  return changeNotes(sessionId, (notes) =>
    notes.map((note) => {
      if (note.id !== id) return note;
      return {
        ...note,
        ...(patch.text !== undefined && { text: cut(patch.text, MOST_NOTE_CHARS) }),
        ...(patch.seekSec !== undefined && { seekSec: Math.max(0, patch.seekSec) }),
        updatedAt: now(),
      };
    }),
  );
}

export function removeVideoNote(sessionId: string, id: string): Promise<{ ok: true }> {
  return changeNotes(sessionId, (notes) => notes.filter((note) => note.id !== id));
}

async function changeNotes(
  sessionId: string,
  change: (notes: VideoNote[]) => VideoNote[],
): Promise<{ ok: true }> {
  await changeJson(
    videoNotesPath(sessionId),
    VideoNotesFile,
    emptyWhenMissing(() => ({ schemaVersion: 1 as const, sessionId, notes: [] })),
    (file) => {
      const notes = change(file.notes);
      return isSameList(file.notes, notes) ? undefined : { ...file, notes: bySecond(notes) };
    },
  );
  return { ok: true };
}

function bySecond(notes: VideoNote[]): VideoNote[] {
  return notes.toSorted((a, b) => a.seekSec - b.seekSec);
}

function videoNotesPath(sessionId: string): string {
  return join(sessionDir(sessionId), 'notes-timeline.json');
}
