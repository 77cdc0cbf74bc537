import { type DragEvent, type FormEvent, useEffect, useState } from 'react';
import type { EntityKind } from '../../../shared/relations';
import { invoke } from '../../data/bridge';
import { askToConfirm } from '../../data/confirmations';
import { useLatest } from '../../data/useLatest';
import type { DirectoryEntry } from '../entries';

export interface NewPicture {
  /** To be shown. */
  dataUrl: string;
  /** To be stored; empty removes the stored picture. */
  base64: string;
}

/** What the editors of people, organisations and projects have in common. */
export function useEntryEditor({
  kind,
  entry,
  readPicture,
  onSaved,
}: {
  kind: EntityKind;
  /** None for a new one. */
  entry?: DirectoryEntry;
  readPicture: (file: File) => Promise<NewPicture>;
  /** Awaited after the record was created, changed or deleted. */
  onSaved: (id: string) => Promise<void>;
}) {
  const [fields, setFields] = useState({
    name: entry?.name ?? '',
    aliases: entry?.aliases?.join(', ') ?? '',
    notes: entry?.notes ?? '',
    email: entry?.email ?? '',
  });
  const [newPicture, setNewPicture] = useState<NewPicture | null>(null);
  const [unreadable, setUnreadable] = useState<string | null>(null);
  const [busy, setBusy] = useState<'saving' | 'deleting' | null>(null);
  const [failure, setFailure] = useState<unknown>(null);
  const [isNameMissing, setIsNameMissing] = useState(false);

  const run = async (what: 'saving' | 'deleting', act: () => Promise<string>) => {
    setBusy(what);
    setFailure(null);
    try {
      await onSaved(await act());
    } catch (error) {
      setFailure(error);
    }
    setBusy(null);
  };

  const takePicture = async (file: File | null | undefined) => {
    if (!file) return;
    setUnreadable(null);
    try {
      setNewPicture(await readPicture(file));
    } catch {
      setUnreadable(file.name);
    }
  };
  usePastedPicture(takePicture, kind === 'person');

  return {
    fields,
    set: (change: Partial<typeof fields>) => setFields({ ...fields, ...change }),
    picture: newPicture ? newPicture.dataUrl : entry?.picture,
    takePicture,
    removePicture: () => setNewPicture({ dataUrl: '', base64: '' }),
    pictureDrop: {
      onDragOver: (event: DragEvent) => {
        event.preventDefault();
        event.dataTransfer.dropEffect = 'copy';
      },
      onDrop: (event: DragEvent) => {
        event.preventDefault();
        const [file] = event.dataTransfer.files;
        if (isImage(file)) void takePicture(file);
      },
    },
    /** The name of a file that is no picture. */
    unreadable,
    /** Somebody tried to save it without one. */
    isNameMissing,
    busy,
    failure,
    save: (event: FormEvent) => {
      event.preventDefault();
      if (busy) return;
      setIsNameMissing(!fields.name.trim());
      if (!fields.name.trim()) return;
      void run('saving', () => saveEntry(kind, entry?.id, fields, newPicture?.base64));
    },
    /** Asks first; `act` names the button that says yes. */
    remove: async (question: string, act: string) => {
      if (!entry || !(await askToConfirm(question, { text: act, variant: 'danger' }))) return;
      await run('deleting', async () => {
        await invoke(CHANNELS[kind], { id: entry.id });
        return entry.id;
      });
    },
  };
}

export type EntryEditor = ReturnType<typeof useEntryEditor>;

const CHANNELS = {
  person: 'people:delete',
  organisation: 'organisations:delete',
  project: 'projects:delete',
} as const;

/** Returns the record's id. Empty texts remove what is stored, and so does an empty picture. */
async function saveEntry(
  kind: EntityKind,
  id: string | undefined,
  { name, aliases, notes, email }: EntryEditor['fields'],
  picture: string | undefined,
): Promise<string> {
  const texts = {
    name: name.trim(),
    aliases: aliases
      .split(',')
      .map((alias) => alias.trim())
      .filter(Boolean),
    notes: notes.trim(),
  };
  if (kind === 'person') {
    const input = { ...texts, email: email.trim(), photoBase64: picture };
    const saved = id ? invoke('people:update', { id, ...input }) : invoke('people:create', input);
    return (await saved).person.id;
  }
  if (kind === 'organisation') {
    const input = { ...texts, logoBase64: picture };
    const saved = id
      ? invoke('organisations:update', { id, ...input })
      : invoke('organisations:create', input);
    return (await saved).organisation.id;
  }
  const input = { ...texts, coverBase64: picture };
  const saved = id ? invoke('projects:update', { id, ...input }) : invoke('projects:create', input);
  return (await saved).project.id;
}

/** From anywhere in the window. With `inPlaceOfText`, a text beside it isn't pasted as well. */
function usePastedPicture(take: (file: File) => void, inPlaceOfText: boolean): void {
  const latest = useLatest(take);
  useEffect(() => {
    const onPaste = (event: ClipboardEvent) => {
      const file = [...(event.clipboardData?.files ?? [])].find(isImage);
      if (!file) return;
      if (inPlaceOfText) event.preventDefault();
      latest.current(file);
    };
    window.addEventListener('paste', onPaste);
    return () => window.removeEventListener('paste', onPaste);
  }, [latest, inPlaceOfText]);
}

function isImage(file: File | undefined): boolean {
  return file?.type.startsWith('image/') ?? false;
}
