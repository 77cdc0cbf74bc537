/** What the main window's drags carry. A target sees only the types until something is dropped on it. */
export const SESSION_DRAG_MIME = 'application/x-orbelo-session';
export const FOLDER_DRAG_MIME = 'application/x-orbelo-folder';
