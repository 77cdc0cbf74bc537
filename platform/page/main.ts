import { CONNECTED, PAGE_RECEIVER, POST_BINDING } from '../pageNames';
import { createPeer, type Peer } from '../wire';

type Listener = (value: never) => void;

const listeners = new Map<string, Listener[]>();
const answers = new Map<string, (value: never) => unknown>();
let main: Peer;

export function askMain(name: string, value?: unknown): Promise<unknown> {
  return main.ask(name, value);
}

export function tellMain(name: string, value?: unknown): void {
  main.tell(name, value);
}

/** Listeners hear in the order they were added. Returns the way to stop. */
export function hearMain(name: string, listener: Listener): () => void {
  const entry: Listener = (value) => listener(value); // the same function may be added twice
  listeners.set(name, [...(listeners.get(name) ?? []), entry]);
  return () => {
    const rest = (listeners.get(name) ?? []).filter((other) => other !== entry);
    listeners.set(name, rest);
  };
}

/** Serves what the main process asks of this page. */
export function answerMain(name: string, answer: (value: never) => unknown): void {
  answers.set(name, answer);
}

export function connectToMain(): void {
  const page = globalThis as unknown as Record<string, unknown>;
  let post: ((piece: string) => void) | null = null;
  const unsent: string[] = [];

  const takeBinding = () => {
    if (!(POST_BINDING in page)) return;
    post = page[POST_BINDING] as typeof post;
    delete page[POST_BINDING];
    for (const piece of unsent.splice(0)) post?.(piece);
  };

  main = createPeer({
    post: (piece) => (post ? post(piece) : unsent.push(piece)),
    answer(name, value) {
      const answer = answers.get(name);
      if (!answer) throw new Error(`this page doesn't answer "${name}"`);
      return answer(value as never);
    },
    hear(name, value) {
      for (const listener of listeners.get(name) ?? []) {
        try {
          listener(value as never);
        } catch (error) {
          reportError(error); // the next listener hears it all the same
        }
      }
    },
    toBase64,
    writeBase64,
  });
  Object.defineProperty(page, PAGE_RECEIVER, {
    value: (piece: string) => (piece === CONNECTED ? takeBinding() : main.receive(piece)),
  });
  takeBinding(); // the browser may have been quicker than this script
}

/** Not in every browser yet. */
interface Base64Bytes {
  toBase64?(): string;
  setFromBase64?(text: string): unknown;
}

function toBase64(bytes: Uint8Array & Base64Bytes): string {
  return bytes.toBase64?.() ?? btoa(String.fromCharCode(...bytes));
}

function writeBase64(text: string, into: Uint8Array & Base64Bytes): void {
  if (into.setFromBase64) into.setFromBase64(text);
  else into.set(Uint8Array.from(atob(text), (char) => char.charCodeAt(0)));
}
