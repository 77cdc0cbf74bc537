/**
 * Addresses under which the windows reach recorded media and directory images.
 * Every such address is built here. The session id stands in the path because host names lose their capitals.
 */
export const MEDIA_HOSTS = {
  session: 'orbelo-session',
  people: 'orbelo-people',
  organisations: 'orbelo-orgs',
  projects: 'orbelo-projects',
} as const;

/** `path` is relative to the session's folder, such as "mic/000003.wav". */
export function sessionFileUrl(sessionId: string, path: string): string {
  return address(MEDIA_HOSTS.session, [sessionId, ...path.split('/')]);
}

export function personPhotoUrl(file: string): string {
  return address(MEDIA_HOSTS.people, [file]);
}

export function organisationLogoUrl(file: string): string {
  return address(MEDIA_HOSTS.organisations, [file]);
}

export function projectCoverUrl(file: string): string {
  return address(MEDIA_HOSTS.projects, [file]);
}

function address(host: string, parts: string[]): string {
  return `https://${host}.invalid/${parts.map(encodeURIComponent).join('/')}`;
}
