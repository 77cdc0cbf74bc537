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
  fromBase64: (text: string) => ArrayBuffer;
}

type Message = (
  | { kind: 'ask'; id: number; name: string }
  | { kind: 'answer'; id: number }
  | { kind: 'error'; id: number; message: string }
  | { kind: 'tell'; name: string }
) & { value?: unknown; buffers?: { path: string[]; base64: string }[] };

/**
 * The debugging protocol takes far more than twice as long for a text twice as long: 5 MB in one
 * piece need over half a second, in pieces of this size a tenth of that.
 */
const PIECE_LENGTH = 64_000;
const MORE = '+';
const LAST = '.';

export function createPeer(options: PeerOptions): Peer {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  let lastId = 0;
  let received: string[] = [];

  function post(message: Message): void {
    const found: Found[] = [];
    const value = takeOutBuffers(message.value, found);
    const buffers = found.map(({ path, bytes }) => ({ path, base64: options.toBase64(bytes) }));
    postText(JSON.stringify(found.length > 0 ? { ...message, value, buffers } : message));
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
    for (const { path, base64 } of message.buffers ?? [])
      putBack(message, path, options.fromBase64(base64));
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
      const message = error instanceof Error ? error.message : String(error);
      post({ kind: 'error', id, message });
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
      received.push(piece.slice(1));
      if (piece.startsWith(MORE)) return;
      const text = received.join('');
      received = [];
      take(JSON.parse(text));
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
