/** What the main window's drags carry. A target sees only the types until something is dropped on it. */
export const SESSION_DRAG_MIME = 'application/x-orbelo-session';
export const FOLDER_DRAG_MIME = 'application/x-orbelo-folder';
/** A person, organisation or project, as `directory/entityDrag.ts` writes it. */
export const ENTITY_DRAG_MIME = 'application/x-orbelo-entity';
