import { type AppWindow, platform } from '../../platform';

/** Queries that give a window another role than that of the main window. */
const ROLES = ['capture', 'hud', 'overlay', 'recordingBorder'];

/** The window in which the user works; the hidden capture window and its like never count. */
export function findMainWindow(): AppWindow | null {
  return platform.windows.all().find(isMainWindow) ?? null;
}

function isMainWindow({ query }: AppWindow): boolean {
  return !ROLES.some((role) => query[role] === '1');
}
