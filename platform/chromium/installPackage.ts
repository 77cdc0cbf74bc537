import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import { appFolder } from './paths';

/** What pkexec answers when the user puts its question away. */
const REFUSED = 126;
/** What it answers when it may not even ask, or the user has no right to it. */
const NOT_ALLOWED = 127;

/** Has the system's installer take a Debian package; the system asks for the password. False when the user refuses. */
export async function installPackage(packagePath: string, sha512: string): Promise<boolean> {
  const script = join(appFolder, 'resources/linux-helper/install-update');
  // In a session of its own: half an installation is worse than none, whatever becomes of this program.
  const child = spawn('pkexec', [script, packagePath, sha512], {
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  const ended = new Promise<number | null>((resolve, reject) => {
    child.once('error', reject);
    child.once('exit', resolve);
  });
  const [code, words] = await Promise.all([ended, text(child.stderr)]).catch((error) => {
    throw failure('update-not-installed', messageOf(error));
  });
  if (code === 0) return true;
  if (code === REFUSED) return false;
  const reason = words.trim() || `pkexec: ${code}`;
  if (code === NOT_ALLOWED) throw failure('update-not-allowed', reason);
  const isFull = /no space left|enough free space/i.test(reason);
  throw failure(isFull ? 'ENOSPC' : 'update-not-installed', reason);
}
