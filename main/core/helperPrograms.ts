import { existsSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { platform } from '../../platform';
import { type ProgramOptions, type ProgramResult, runProgram, startProgram } from './programs';

export type HelperName = 'whisper-cli' | 'whisperkit-cli' | 'audiocap' | 'afconvert' | 'visionocr';

const SETTING: Record<HelperName, string> = {
  'whisper-cli': 'ORBELO_WHISPER_CLI',
  'whisperkit-cli': 'ORBELO_WHISPERKIT_CLI',
  audiocap: 'ORBELO_AUDIOCAP',
  afconvert: 'ORBELO_AFCONVERT',
  visionocr: 'ORBELO_VISIONOCR',
};

/** What the Linux scripts run in their turn. */
const BEHIND_SCRIPT: Partial<Record<HelperName, string>> = {
  audiocap: 'parec',
  afconvert: 'ffmpeg',
};

/** Runs a helper program to its end; fails only when it can't be started. */
export async function runHelper(
  name: HelperName,
  args: string[],
  options?: ProgramOptions,
): Promise<ProgramResult> {
  return runProgram(availablePath(name), args, options);
}

/** Starts a helper that the caller reads and ends itself. */
export function startHelper<S extends 'pipe' | 'ignore'>(
  name: HelperName,
  args: string[],
  stdin: S,
) {
  return startProgram(availablePath(name), args, stdin);
}

function availablePath(name: HelperName): string {
  const path = helperPath(name);
  if (!path) throw new Error(`${name} is not available on this system`);
  return path;
}

/** Where the program should be, whether or not it is there; null when this system can't have it. */
export function helperPath(name: HelperName): string | null {
  const configured = process.env[SETTING[name]];
  if (configured) return configured;
  const resource = (...parts: string[]) => join(platform.app.resourcesPath(), ...parts);
  const exe = process.platform === 'win32' ? '.exe' : '';
  switch (name) {
    case 'whisper-cli':
      return resource('whisper', 'bin', `whisper-cli${exe}`);
    case 'whisperkit-cli':
      return resource('whisperkit', 'bin', 'whisperkit-cli');
    case 'audiocap':
      if (process.platform === 'win32') return resource('windows-helper', 'audiocap.exe');
      return resource(process.platform === 'linux' ? 'linux-helper' : 'macos-helper', 'audiocap');
    case 'afconvert':
      if (process.platform === 'win32') return null;
      return process.platform === 'linux'
        ? resource('linux-helper', 'afconvert')
        : '/usr/bin/afconvert';
    case 'visionocr':
      return process.platform === 'darwin' ? resource('macos-helper', 'visionocr') : null;
  }
}

export function helperInstalled(name: HelperName): boolean {
  const path = helperPath(name);
  if (!path || !statSync(path, { throwIfNoEntry: false })?.isFile()) return false;
  const behind = BEHIND_SCRIPT[name];
  const isOwnScript = process.platform === 'linux' && !process.env[SETTING[name]];
  return !behind || !isOwnScript || findInPath(behind) !== null;
}

/** A program that the user has installed. */
export function findInPath(program: string): string | null {
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => folder !== '');
  return folders.map((folder) => join(folder, program)).find((path) => existsSync(path)) ?? null;
}
