import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Xvfb and a window manager are what tests of real windows need on a machine without a screen. */
export const hasVirtualDisplay = existsSync('/usr/bin/Xvfb');

export interface VirtualDisplay {
  /** The value for DISPLAY. */
  name: string;
  stop(): Promise<void>;
}

/** Starts an X server on a free display, with a window manager unless told otherwise. */
export async function startVirtualDisplay({ width = 1920, height = 1080, manager = true } = {}) {
  const server = spawn(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', `${width}x${height}x24`, '-nolisten', 'tcp', '-noreset'],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
  );
  const number = await new Promise<string>((resolve, reject) => {
    server.once('error', reject);
    server.once('exit', (code) => reject(new Error(`Xvfb ended with code ${code}`)));
    server.stdio[3]!.once('data', (line: Buffer) => resolve(line.toString().trim()));
  });
  const name = `:${number}`;
  const windowManager = manager
    ? spawn('openbox', [], { env: { ...process.env, DISPLAY: name }, stdio: 'ignore' })
    : null;
  windowManager?.once('error', () => {}); // the tests that need one will say so
  const display: VirtualDisplay = {
    name,
    async stop() {
      windowManager?.kill();
      if (server.exitCode !== null) return;
      const ended = new Promise((resolve) => server.once('exit', resolve));
      server.kill();
      await ended;
    },
  };
  return display;
}
