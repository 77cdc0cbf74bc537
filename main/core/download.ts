import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { failure } from '../../shared/failures';
import { messageOf } from '../../shared/messageOf';

const SILENT_MS = 60_000;

export interface Download {
  bytes: number;
  /** Undefined when the server doesn't say. */
  announcedBytes?: number;
  /** False when the connection broke, or brought another number of bytes than announced. */
  isWhole: boolean;
  /** In lower-case hex digits. */
  sha256: string;
}

/**
 * Fetches a large file. Whether it is whole, and what it should be, is for the caller to look at. What
 * brings nothing for a minute counts as broken off.
 */
export async function download(
  url: string,
  path: string,
  options: {
    /** Begins the text of a failure. */
    what: string;
    signal: AbortSignal;
    reportEveryBytes: number;
    onProgress(bytes: number, announcedBytes?: number): void;
  },
): Promise<Download> {
  const { what, reportEveryBytes, onProgress } = options;
  const stall = new AbortController();
  const giveUp = () => stall.abort(new Error('nothing came for a minute'));
  const timer = setTimeout(giveUp, SILENT_MS);
  const signal = AbortSignal.any([options.signal, stall.signal]);
  try {
    // A compressed answer would have another length than the announced one.
    const headers = { 'accept-encoding': 'identity' };
    const response = await fetch(url, { headers, signal }).catch((error) => {
      options.signal.throwIfAborted();
      throw failure('offline', `${what}: ${messageOf(error.cause ?? error)}`);
    });
    const { body } = response;
    if (!response.ok || !body) throw failure('offline', `${what}: HTTP ${response.status}`);
    const announcedBytes = Number(response.headers.get('content-length')) || undefined;

    const file = await open(path, 'w');
    const hash = createHash('sha256');
    let bytes = 0;
    let reported = 0;
    let isBroken = false;
    try {
      const reader = body.getReader();
      for (;;) {
        // A disk that takes no more is an error; a connection that breaks is not.
        const part = await reader.read().catch(() => null);
        isBroken = part === null;
        if (!part || part.done) break;
        hash.update(part.value);
        await file.writeFile(part.value);
        timer.refresh();
        bytes += part.value.length;
        if (bytes - reported <= reportEveryBytes) continue;
        reported = bytes;
        onProgress(bytes, announcedBytes);
      }
    } finally {
      await file.close();
    }
    options.signal.throwIfAborted();
    const isWhole = !isBroken && bytes === (announcedBytes ?? bytes);
    return { bytes, announcedBytes, isWhole, sha256: hash.digest('hex') };
  } finally {
    clearTimeout(timer);
    stall.abort(); // a full disk or a refusal leaves an answer that nobody reads to its end
  }
}
