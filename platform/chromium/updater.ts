import { createHash, verify } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, open, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { BUILD } from '../../shared/build';
import { currentEdition, type EditionId } from '../../shared/editions';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';
import type { UpdateFeed } from '../../shared/updateFeed';
import type { Updater, UpdaterEvent } from '../index';
import { app } from './app';
import { installPackage } from './installPackage';

interface Program {
  version: string;
  edition: EditionId;
  /** The maker's, as PEM; without one every update is refused. */
  publicKey: string;
  /** For one package and its feed, and nothing else: it is removed whole. */
  folder(): string;
  /** False when the user doesn't want it after all. */
  install(packagePath: string, sha512: string): Promise<boolean>;
  restart(): Promise<void>;
}

export const updater = createUpdater({
  version: BUILD.version,
  edition: currentEdition(),
  publicKey: BUILD.updatePublicKey,
  folder: () => join(app.userDataPath(), 'updates'),
  install: installPackage,
  restart: app.restart,
});

const FEED_MS = 30_000;
const SILENT_MS = 60_000;
const LARGEST_FEED = 1 << 20;
/** Even a poor line takes less for a hundredth of the package. */
const SLOWEST_PERCENT_MS = 5 * 60_000;
/** Written beside the package once that is whole. */
const FEED_COPY = 'feed.json';

export function createUpdater(program: Program): Updater {
  const listeners = new Set<(event: UpdaterEvent) => void>();
  let feedBase = '';
  let headers: Record<string, string> = {};
  let offer: UpdateFeed | null = null;
  let download: { stop: AbortController; ended: Promise<void> } | null = null;
  let installation: Promise<void> | null = null;

  return {
    async start(base) {
      feedBase = base.replace(/\/+$/, '');
      offer = await downloadedEarlier();
      if (offer) tell({ kind: 'downloaded', version: offer.version });
      else await removeDownload();
    },
    setRequestHeaders(value) {
      headers = value;
    },
    async check() {
      try {
        const name = (await feedFormat()).feedFileName(architecture());
        const found = await newerIn(await textOf(blocksOf(name, AbortSignal.timeout(FEED_MS))));
        if (installation) return; // it needs the package that a newer offer would remove
        if (!found) return tell({ kind: 'none' });
        if (offer && found.version !== offer.version) {
          download?.stop.abort();
          await download?.ended;
          await removeDownload();
        }
        offer = found;
        const { version, releaseDate, notes } = found;
        tell({ kind: 'offered', version, releaseDate, notes });
      } catch (error) {
        tell({ kind: 'error', error });
        throw error;
      }
    },
    async download() {
      if (!offer || download) return;
      const stop = new AbortController();
      download = { stop, ended: fetchAndTell(offer, stop.signal) };
      await download.ended;
      download = null;
    },
    installAndRestart() {
      installation ??= install().finally(() => {
        installation = null;
      });
      return installation;
    },
    on(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };

  function tell(event: UpdaterEvent): void {
    for (const listener of listeners) listener(event);
  }

  /** What the feed offers, unless that is no newer than this program. */
  async function newerIn(feedText: string): Promise<UpdateFeed | null> {
    const feed = await parseFeed(feedText);
    if (!isNewer(feed.version, program.version)) return null;
    if (!(await isSigned(feed))) throw failure('update-refused', `${feed.version} is not signed`);
    return feed;
  }

  async function isSigned(feed: UpdateFeed): Promise<boolean> {
    if (!program.publicKey) return false;
    const { signedText } = await feedFormat();
    const signed = Buffer.from(signedText(program.edition, feed));
    return verify(null, signed, program.publicKey, Buffer.from(feed.signature, 'base64'));
  }

  async function fetchAndTell(feed: UpdateFeed, stopped: AbortSignal): Promise<void> {
    try {
      if (!(await isWhole(feed))) await fetchPackage(feed, stopped);
      tell({ kind: 'downloaded', version: feed.version });
    } catch (error) {
      await removeDownload();
      if (!stopped.aborted) tell({ kind: 'error', error });
    }
  }

  async function fetchPackage(feed: UpdateFeed, stopped: AbortSignal): Promise<void> {
    await removeDownload();
    await mkdir(program.folder(), { recursive: true });
    const file = await open(packagePath(feed), 'w');
    try {
      let bytes = 0;
      let percent = 0;
      let reachedAt = performance.now();
      for await (const block of blocksOf(feed.file, stopped)) {
        await file.writeFile(block);
        bytes += block.length;
        if (bytes > feed.size) break; // it isn't what was offered, and might go on for ever
        const reached = Math.floor((100 * bytes) / feed.size);
        if (reached > percent) {
          tell({ kind: 'progress', percent: reached });
          percent = reached;
          reachedAt = performance.now();
        } else if (performance.now() - reachedAt > SLOWEST_PERCENT_MS) {
          throw failure('offline', `${feed.file} hardly arrives`);
        }
      }
    } finally {
      await file.close();
    }
    if (!(await isWhole(feed))) throw failure('download-damaged', `${feed.file} has changed`);
    await writeFile(join(program.folder(), FEED_COPY), JSON.stringify(feed));
  }

  async function downloadedEarlier(): Promise<UpdateFeed | null> {
    try {
      const feed = await newerIn(await readFile(join(program.folder(), FEED_COPY), 'utf8'));
      return feed && (await isWhole(feed)) ? feed : null;
    } catch {
      return null;
    }
  }

  async function install(): Promise<void> {
    if (!offer) return;
    if (!(await isWhole(offer))) {
      await removeDownload();
      throw failure('download-damaged', `${offer.file} has changed since it was downloaded`);
    }
    if (await program.install(packagePath(offer), offer.sha512)) await program.restart();
  }

  function packagePath({ file }: UpdateFeed): string {
    return join(program.folder(), file);
  }

  async function isWhole(feed: UpdateFeed): Promise<boolean> {
    const path = packagePath(feed);
    const stats = await stat(path).catch(() => null);
    if (stats?.size !== feed.size) return false;
    const hash = createHash('sha512');
    for await (const block of createReadStream(path, { highWaterMark: 1 << 20 }))
      hash.update(block);
    return hash.digest('hex') === feed.sha512;
  }

  async function removeDownload(): Promise<void> {
    await rm(program.folder(), { recursive: true, force: true });
  }

  /** The feed and its package lie side by side. Redirects are followed: the signature tells who sent it. */
  async function* blocksOf(file: string, signal: AbortSignal): AsyncGenerator<Uint8Array> {
    const { EnvHttpProxyAgent, fetch } = await import('undici');
    const broken = (error: Error): never => {
      throw failure('offline', messageOf(error.cause ?? error));
    };
    const dispatcher = new EnvHttpProxyAgent({ headersTimeout: SILENT_MS, bodyTimeout: SILENT_MS });
    const address = `${feedBase}/${encodeURIComponent(file)}`;
    const response = await fetch(address, { headers, dispatcher, signal }).catch(broken);
    const reader = response.body?.getReader();
    try {
      if (!response.ok || !reader)
        throw failure('update-unreadable', `${file}: HTTP ${response.status}`);
      for (;;) {
        const part = await reader.read().catch(broken);
        if (part.done) return;
        yield part.value;
      }
    } finally {
      await reader?.cancel().catch(() => {});
    }
  }
}

/** Whatever answers in the feed's place, it isn't taken in without end. */
async function textOf(blocks: AsyncIterable<Uint8Array>): Promise<string> {
  const read: Uint8Array[] = [];
  let bytes = 0;
  for await (const block of blocks) {
    bytes += block.length;
    if (bytes > LARGEST_FEED) throw failure('update-unreadable', 'the feed has no end');
    read.push(block);
  }
  return Buffer.concat(read).toString();
}

/** Its schema takes long to load, which the first window can't wait for. */
function feedFormat() {
  return import('../../shared/updateFeed');
}

async function parseFeed(feedText: string): Promise<UpdateFeed> {
  const { UpdateFeed } = await feedFormat();
  try {
    return UpdateFeed.parse(JSON.parse(feedText));
  } catch (error) {
    throw failure('update-unreadable', messageOf(error));
  }
}

/** Versions are three numbers. */
function isNewer(version: string, than: string): boolean {
  return version.localeCompare(than, 'en', { numeric: true }) > 0;
}

/** As Debian names it. */
function architecture(): string {
  const names: Partial<Record<NodeJS.Architecture, string>> = { x64: 'amd64', arm: 'armhf' };
  return names[process.arch] ?? process.arch;
}
