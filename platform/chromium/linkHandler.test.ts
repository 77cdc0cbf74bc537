import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { registerLinkHandler } from './linkHandler';

test.runIf(process.platform === 'linux')(
  'links start the program, whatever its path holds',
  async () => {
    const folder = process.env.ORBELO_USER_DATA!;
    vi.stubEnv('XDG_DATA_HOME', folder);
    vi.stubEnv('PATH', ''); // leave this computer's own settings alone
    vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(registerLinkHandler('brivana', 'Orbelo', ['/opt/node', '/opt/50% "$x"/index.js'])).toBe(
      true,
    );
    const entry = await readFile(join(folder, 'applications/brivana-links.desktop'), 'utf8');
    expect(entry).toContain('Exec="/opt/node" "/opt/50%% \\\\"\\\\$x\\\\"/index.js" %u\n');
    expect(entry).toContain('MimeType=x-scheme-handler/brivana;');
  },
);
