import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { access, lstat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { promisify } from 'node:util';
import type { System } from '../index';

const run = promisify(execFile);

export const system: Omit<System, 'copyText'> = {
  async openAddress(url) {
    const address = URL.canParse(url) ? new URL(url) : null;
    if (!address || !['http:', 'https:', 'mailto:'].includes(address.protocol))
      throw new Error(`only web and mail addresses are opened, not "${url}"`);
    // A mail's address holds the whole mail, which belongs in no message.
    await openWithSystem(address.href, address.protocol === 'mailto:' ? 'mail' : address.host);
  },
  async openPath(path) {
    const target = resolve(path); // never an address, never an option
    await access(target);
    await openWithSystem(target);
  },
  async revealPath(path) {
    const target = resolve(path);
    await access(target);
    if (process.platform === 'darwin') await run('open', ['-R', target]);
    else if (process.platform === 'win32')
      await run('explorer.exe', [`/select,${target}`]).catch(() => {}); // always ends with code 1
    else await revealOnLinux(target);
  },
  async moveToTrash(path) {
    await lstat(path); // what is missing already would count as moved
    const { default: trash } = await import('trash');
    await trash(path, { glob: false }); // brackets in a name are no pattern
  },
};

async function openWithSystem(target: string, name = target): Promise<void> {
  const { default: open } = await import('open');
  const launcher = await open(target);
  // A launcher that finds no program ends at once; one that becomes the program stays.
  if (launcher.exitCode === null) await Promise.race([once(launcher, 'exit'), delay(1000)]);
  if (launcher.exitCode) throw new Error(`no program opens ${name}`);
}

/** File managers that know the common request select the file; else its folder opens. */
async function revealOnLinux(target: string): Promise<void> {
  const address = pathToFileURL(target).href.replaceAll(',', '%2C'); // a comma would end the item
  try {
    await run(
      'dbus-send',
      [
        '--session',
        '--print-reply',
        '--dest=org.freedesktop.FileManager1',
        '/org/freedesktop/FileManager1',
        'org.freedesktop.FileManager1.ShowItems',
        `array:string:${address}`,
        'string:',
      ],
      { timeout: 5000 },
    );
  } catch {
    await openWithSystem(dirname(target));
  }
}
