import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { platform, type UpdaterEvent } from '../../platform';
import { BUILD, isUnreachableAddress } from '../../shared/build';
import { currentEdition } from '../../shared/editions';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { UpdateState } from '../../shared/records';
import { createListeners } from '../core/listeners';

const CHECK_EVERY_MS = 6 * 60 * 60 * 1000;
const LONGEST_NOTES = 2000;
const LONGEST_MESSAGE = 300;

/** What is known of a newer version. It is looked for by itself, fetched and installed only when a user asks. */
let state: UpdateState = { kind: 'idle' };
let offeredVersion = '';
let hasFeed = false;

const listeners = createListeners<UpdateState>();
/** Hears every new state, also one that equals the last. */
export const onUpdateState = listeners.add;

export function updateState(): UpdateState {
  return state;
}

/** Unpackaged builds look for updates only when ORBELO_UPDATER_DEV asks for it. */
export async function initAutoUpdater(): Promise<void> {
  const isDevelopment = process.env.ORBELO_UPDATER_DEV === '1';
  if (!platform.app.isPackaged && !isDevelopment) return;
  const base = updateFeedBase(isDevelopment);
  if (isDevelopment) await writeDevelopmentConfiguration(base);
  platform.updater.on(follow);
  await platform.updater.start(base);
  if (isUnreachableAddress(base)) return; // asking again and again wouldn't change it
  hasFeed = true;
  const look = () => void checkForUpdates().catch(() => {}); // it has become the state
  look();
  setInterval(look, CHECK_EVERY_MS).unref();
}

/** Its outcome is the new state. */
export async function checkForUpdates(): Promise<void> {
  if (!hasFeed) {
    const error = failure('offline', 'there is no update service for this build');
    return follow({ kind: 'error', error });
  }
  applyHeaders();
  await platform.updater.check();
}

export function downloadUpdate(): void {
  if (state.kind !== 'available' && state.kind !== 'error') return;
  if (!offeredVersion) return void checkForUpdates().catch(() => {}); // it was a check that failed
  change({ kind: 'downloading', version: offeredVersion, percent: 0 });
  void platform.updater.download();
}

/**
 * The system asks for consent and installs while the program still runs: who refuses has lost nothing, a
 * recording goes on meanwhile, and there is a window to tell of a failure. The restart saves as any quit does.
 */
export async function installUpdate(): Promise<void> {
  if (state.kind !== 'ready') return;
  await platform.updater.installAndRestart().catch((error) => {
    change({ kind: 'error', message: shortened(error) });
  });
}

/** ORBELO_UPDATE_FEED counts in a development start only, whether or not the build is packaged. */
function updateFeedBase(isDevelopment: boolean): string {
  const named = isDevelopment && process.env.ORBELO_UPDATE_FEED;
  const { updateFeed } = BUILD.services;
  return named || (currentEdition() === 'legal' ? `${updateFeed}/legal` : updateFeed);
}

/** Says in the user data folder which feed this start follows. */
function writeDevelopmentConfiguration(base: string): Promise<void> {
  const path = join(platform.app.userDataPath(), 'dev-app-update.yml');
  return writeFile(path, `provider: generic\nurl: ${base}\n`);
}

/** They tell the service which build asks. */
function applyHeaders(): void {
  platform.updater.setRequestHeaders({
    'X-Orbelo-Build': BUILD.buildDate,
    'X-Orbelo-Edition': currentEdition(),
  });
}

function follow(event: UpdaterEvent): void {
  if ('version' in event) offeredVersion = event.version;
  if (event.kind === 'error') console.error(`[updater] ${shortened(event.error)}`);
  const next = stateAfter(event, state);
  if (next) change(next);
}

/** Null when nothing changes: what happens in the background hides no offer and no finished download. */
export function stateAfter(event: UpdaterEvent, state: UpdateState): UpdateState | null {
  switch (event.kind) {
    case 'offered': {
      const { version, releaseDate } = event;
      const isUnderWay = state.kind === 'downloading' || state.kind === 'ready';
      if (isUnderWay && state.version === version) return null;
      const notes = event.notes?.trim().slice(0, LONGEST_NOTES);
      return {
        kind: 'available',
        version,
        ...(releaseDate && { releaseDate }),
        ...(notes && { notes }),
      };
    }
    case 'none':
      return state.kind === 'available' || state.kind === 'error' ? { kind: 'idle' } : null;
    case 'progress': {
      if (state.kind !== 'downloading') return null;
      return { ...state, percent: Math.min(100, Math.max(0, Math.round(event.percent))) };
    }
    case 'downloaded':
      return { kind: 'ready', version: event.version };
    case 'error':
      if (state.kind !== 'downloading' && state.kind !== 'idle') return null;
      return { kind: 'error', message: shortened(event.error) };
  }
}

function shortened(error: unknown): string {
  return messageOf(error).slice(0, LONGEST_MESSAGE);
}

function change(next: UpdateState): void {
  state = next;
  listeners.tell(next);
}
