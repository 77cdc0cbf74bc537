import { messageOf } from '../../shared/messageOf';

export type SaveState = 'idle' | 'saving' | 'saved' | { error: string };

export interface DelayedSave {
  change(text: string): void;
  /** Sends what waits, and settles once everything has been answered. */
  flush(): Promise<void>;
  /** The text on screen that the file doesn't have yet; null when they are the same. */
  unsaved(): string | null;
  /** From now on the file counts, whether or not the last text could be stored. */
  forget(): void;
}

const DELAY_MS = 600;

/** Saves a text a moment after its last change, one save after the other: the newest text stays. */
export function createDelayedSave(
  save: (text: string) => Promise<unknown>,
  tell: (state: SaveState) => void,
): DelayedSave {
  let newest = { text: '', isSent: true, isSaved: true };
  /** The next `flush` tries it again, at the latest when the page is left. */
  let refused: typeof newest | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let saves: Promise<void> = Promise.resolve();

  const send = async (edit: typeof newest) => {
    let outcome: SaveState = 'saved';
    try {
      await save(edit.text);
      edit.isSaved = true;
    } catch (failure) {
      outcome = { error: messageOf(failure) };
      refused = edit;
    }
    if (edit === newest) tell(outcome);
  };
  const flush = () => {
    clearTimeout(timer);
    const edit = newest;
    const isRefused = edit === refused && !edit.isSaved;
    if (!edit.isSent || isRefused) saves = saves.then(() => send(edit));
    edit.isSent = true;
    refused = null;
    return saves;
  };
  return {
    change(text) {
      newest = { text, isSent: false, isSaved: false };
      tell('saving');
      clearTimeout(timer);
      timer = setTimeout(flush, DELAY_MS);
    },
    flush,
    unsaved: () => (newest.isSaved ? null : newest.text),
    forget() {
      newest.isSaved = true;
    },
  };
}
