/** Every window loads the same page; the address tells which part it plays. */
export type WindowRole = 'capture' | 'recordingBorder' | 'overlay' | 'hud' | 'main';

const SIDE_ROLES = ['capture', 'recordingBorder', 'overlay', 'hud'] as const;

/** The first flag that is exactly "1" counts; the main window has none. */
export function windowRole(query: string): WindowRole {
  const flags = new URLSearchParams(query);
  return SIDE_ROLES.find((role) => flags.get(role) === '1') ?? 'main';
}
