import { messageOf } from '../shared/messageOf';
/**
 * The talk between the main process and one page; both ends run this code. Either may ask, answer
 * and tell. Messages are JSON, with byte buffers beside it as base64; a key that is undefined is
 * absent at the other end. Of an error only its message crosses.
 */
export interface Peer {
  ask(name: string, value: unknown): Promise<unknown>;
  tell(name: string, value: unknown): void;
  /** Takes the pieces that the other end posted, in their order. */
  receive(piece: string): void;
  /** Refuses what still waits for an answer. */
  end(reason: string): void;
}

export interface PeerOptions {
  post: (piece: string) => void;
  answer: (name: string, value: unknown) => unknown;
  hear: (name: string, value: unknown) => void;
  toBase64: (bytes: Uint8Array) => string;
  writeBase64: (text: string, into: Uint8Array) => void;
}

type Message = (
  | { kind: 'ask'; id: number; name: string }
  | { kind: 'answer'; id: number }
  | { kind: 'error'; id: number; message: string }
  | { kind: 'tell'; name: string }
) & {
  value?: unknown;
  /** Where in the value the buffers belong that were posted before it. */
  buffers?: string[][];
};

/**
 * A piece begins with what it is: the length of a buffer, a part of it, or a part of the message,
 * which ends with the last one. 5 MB in one piece take the debugging protocol over half a second,
 * in small ones a tenth of that.
 */
const BUFFER = '#';
const BYTES = '*';
const MORE = '+';
const LAST = '.';
const PIECE_LENGTH = 24_000;
const PIECE_BYTES = (PIECE_LENGTH / 4) * 3;

export function createPeer(options: PeerOptions): Peer {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let lastId = 0;
  let texts: string[] = [];
  let buffers: { bytes: Uint8Array<ArrayBuffer>; filled: number }[] = [];

  function post(message: Message): void {
    const found: Found[] = [];
    const value = takeOutBuffers(message.value, found);
    const buffers = found.length > 0 ? found.map(({ path }) => path) : undefined;
    const text = JSON.stringify({ ...message, value, buffers }); // fails before anything is sent
    for (const { bytes } of found) postBytes(bytes);
    postText(text);
  }

  function postBytes(bytes: Uint8Array): void {
    options.post(BUFFER + bytes.length);
    for (let start = 0; start < bytes.length; start += PIECE_BYTES)
      options.post(BYTES + options.toBase64(bytes.subarray(start, start + PIECE_BYTES)));
  }

  function postText(text: string): void {
    let start = 0;
    while (text.length - start > PIECE_LENGTH) {
      const end = start + PIECE_LENGTH;
      const cut = isHighSurrogate(text.charCodeAt(end - 1)) ? end - 1 : end;
      options.post(MORE + text.slice(start, cut));
      start = cut;
    }
    options.post(LAST + text.slice(start));
  }

  function take(message: Message): void {
    message.buffers?.forEach((path, i) => {
      putBack(message, path, buffers[i]!.bytes.buffer);
    });
    buffers = [];
    if (message.kind === 'tell') {
      options.hear(message.name, message.value);
    } else if (message.kind === 'ask') {
      void answer(message.id, message.name, message.value);
    } else {
      const request = waiting.get(message.id);
      waiting.delete(message.id);
      if (message.kind === 'error') request?.reject(new Error(message.message));
      else request?.resolve(message.value);
    }
  }

  async function answer(id: number, name: string, question: unknown): Promise<void> {
    try {
      post({ kind: 'answer', id, value: await options.answer(name, question) });
    } catch (error) {
      post({ kind: 'error', id, message: messageOf(error) });
    }
  }

  return {
    ask(name, value) {
      return new Promise((resolve, reject) => {
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        post({ kind: 'ask', id, name, value });
      });
    },
    tell: (name, value) => post({ kind: 'tell', name, value }),
    receive(piece) {
      const content = piece.slice(1);
      if (piece.startsWith(BUFFER)) {
        buffers.push({ bytes: new Uint8Array(Number(content)), filled: 0 });
      } else if (piece.startsWith(BYTES)) {
        const buffer = buffers.at(-1)!;
        options.writeBase64(content, buffer.bytes.subarray(buffer.filled));
        buffer.filled += PIECE_BYTES;
      } else {
        texts.push(content);
        if (piece.startsWith(MORE)) return;
        const text = texts.join('');
        texts = [];
        take(JSON.parse(text));
      }
    },
    end(reason) {
      for (const { reject } of waiting.values()) reject(new Error(reason));
      waiting.clear();
    },
  };
}

function isHighSurrogate(code: number): boolean {
  return code >= 0xd800 && code < 0xdc00;
}

interface Found {
  path: string[];
  bytes: Uint8Array;
}

/** Leaves null where a buffer was; what holds none is passed on as it is. */
function takeOutBuffers(value: unknown, found: Found[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const bytes = bytesOf(value);
  if (bytes) {
    found.push({ path: [], bytes });
    return null;
  }
  let kept = value as Record<string, unknown>;
  for (const key in value) {
    const before = found.length;
    const child = takeOutBuffers(value[key as never], found);
    if (found.length === before) continue;
    for (const { path } of found.slice(before)) path.unshift(key);
    if (kept === value) kept = (Array.isArray(value) ? [...value] : { ...value }) as never;
    kept[key] = child;
  }
  return kept;
}

function bytesOf(value: object): Uint8Array | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (!ArrayBuffer.isView(value)) return null;
  return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
}

function putBack(message: Message, path: string[], bytes: ArrayBuffer): void {
  let at: object = message;
  let key = 'value';
  for (const next of path) {
    at = Object.hasOwn(at, key) ? at[key as never] : Object.create(null);
    key = next;
  }
  if (Object.hasOwn(at, key)) at[key as never] = bytes as never;
}
