import { type AppWindow, platform } from '../../platform';
import { windowRole } from '../../shared/windowRole';

/** The window in which the user works; the hidden capture window and its like never count. */
export function findMainWindow(): AppWindow | null {
  return platform.windows.all().find(isMainWindow) ?? null;
}

export function isMainWindow({ query }: AppWindow): boolean {
  return windowRole(query) === 'main';
}
