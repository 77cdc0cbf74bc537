const SIDE_ROLES = ['capture', 'recordingBorder', 'overlay', 'hud'] as const;

/** Every window loads the same page; the query of its address tells which part it plays. */
export type WindowRole = (typeof SIDE_ROLES)[number] | 'main';

/** The first flag that is exactly "1" counts; the main window has none. */
export function windowRole(query: string | Readonly<Record<string, string>>): WindowRole {
  const flags = new URLSearchParams(query);
  return SIDE_ROLES.find((role) => flags.get(role) === '1') ?? 'main';
}
