import { execFile } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Has the desktop start this program for links of a scheme. Only Linux lets a program do so from outside a package. */
export function registerLinkHandler(scheme: string, name: string, command: string[]): boolean {
  if (process.platform !== 'linux') return false;
  const applications = join(
    process.env.XDG_DATA_HOME || join(homedir(), '.local/share'),
    'applications',
  );
  const file = `${scheme}-links.desktop`;
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Exec=${command.map(quoted).join(' ')} %u`,
    `MimeType=x-scheme-handler/${scheme};`,
    'NoDisplay=true',
  ];
  try {
    mkdirSync(applications, { recursive: true });
    writeFileSync(join(applications, file), `${entry.join('\n')}\n`);
  } catch (error) {
    console.error(`[links] no handler for ${scheme}: ${error}`);
    return false;
  }
  execFile('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`], (error) => {
    if (error) console.error(`[links] no handler for ${scheme}: ${error.message}`);
  });
  return true;
}

/** As the desktop's own rules for the key "Exec" have it: first a string's escapes, then an argument's. */
function quoted(argument: string): string {
  const escaped = argument.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%');
  return `"${escaped.replaceAll('\\', '\\\\')}"`;
}
