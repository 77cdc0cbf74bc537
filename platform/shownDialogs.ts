/** The layer's own dialogs as a page draws them. */
export interface ShownMessage {
  /** The box's name for those who can't see it. */
  title: string;
  message: string;
  detail: string;
  icon: string | null;
  buttons: string[];
  defaultIndex: number;
  /** The answer when the box is closed without a button. */
  cancelIndex: number;
}

export interface ShownFileDialog {
  title: string;
  kind: 'folder' | 'file-or-folder' | 'save';
  folder: string;
  /** The proposed name of a file to save. */
  name: string;
  /** Folders to begin at. */
  places: FolderEntry[];
  texts: { confirm: string; cancel: string; name: string; up: string; empty: string };
}

export interface FolderEntry {
  name: string;
  path: string;
  isFolder: boolean;
}

export interface FolderListing {
  path: string;
  parent: string | null;
  entries: FolderEntry[];
}

/** `name` may be a whole path of its own; for a folder it is empty. */
export interface FileChoice {
  folder: string;
  name: string;
}

/** Answers the index of the button. */
export const SHOW_MESSAGE = 'dialog:message';
/** Answers a `FileChoice` or null. */
export const SHOW_FILES = 'dialog:files';
/** Asked by a page that shows a file dialog; answers the folder's listing. */
export const LIST_FOLDER = 'dialog:list';

export const SHOW_NOTIFICATION = 'notification:show';
/** Told with the notification's id. */
export const NOTIFICATION_CLICK = 'notification:click';
export const COPY_TEXT = 'clipboard:copy';
