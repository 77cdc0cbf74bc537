import { platform } from '../../platform';
import type { PermissionKind, PermissionStatus } from '../../shared/records';

export function getPermissionStatus(kind: PermissionKind): PermissionStatus {
  if (kind === 'accessibility') return platform.privacy.accessibility(false);
  return platform.privacy.mediaAccess(kind);
}

/** Settles with the status afterwards. Where the system keeps no such permission, nothing is shown. */
export async function requestPermission(kind: PermissionKind): Promise<PermissionStatus> {
  if (getPermissionStatus(kind) === 'unsupported') return 'unsupported';
  if (kind === 'microphone' && (await platform.privacy.requestMicrophone())) return 'granted';
  if (kind === 'screen') await platform.privacy.openSettings(kind); // the system has no question for it
  if (kind === 'accessibility') platform.privacy.accessibility(true);
  return getPermissionStatus(kind);
}

/** Some permissions are only seen by a new process. */
export function relaunchApp(): Promise<void> {
  return platform.app.restart();
}
