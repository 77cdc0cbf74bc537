import type { Protocol } from 'devtools-protocol';
import { PAGE_ORIGIN } from '../pageAddress';
import { CONNECTED, PAGE_RECEIVER, POST_BINDING } from '../pageNames';
import { createPeer, type Peer } from '../wire';
import type { Target } from './browser';

/** One window's page, as the rest of the layer speaks with it. */
export interface Page {
  send: Target['session']['send'];
  on: Target['session']['on'];
  /** Asks what `answerMain` in `platform/page/` serves; waits while the page is still loading. */
  ask(name: string, value?: unknown, options?: { userGesture?: boolean }): Promise<unknown>;
  /** Lost when the page isn't there yet. */
  tell(name: string, value: unknown): void;
  /** False while the window shows anything but the application's page. */
  isOurs(): boolean;
  whenThere(): Promise<void>;
  /** The window has gone: refuses what the page was still asked. */
  end(): void;
}

export interface PageListener {
  answer(name: string, value: unknown): unknown;
  hear(name: string, value: unknown): void;
  console(message: { level: string; text: string; source: string; line: number }): void;
}

interface Connection {
  contextId: number;
  peer: Peer;
  /** The page has spoken, so it hears too. */
  isThere: boolean;
}

/**
 * Joins a page before it loads anything of ours. Only its top frame on the application's own origin
 * is given a way to post, and is heard.
 */
export function joinPage({ id: frameId, session }: Target, listener: PageListener): Page {
  let connection: Connection | null = null;
  let waitingForPeer: ((peer: Peer) => void)[] = [];

  function connect({ id, uniqueId }: Protocol.Runtime.ExecutionContextDescription): void {
    const post = (piece: string) => {
      // A page that lacks the function is about to define it, and then looks for the binding itself.
      const expression = `globalThis.${PAGE_RECEIVER}?.(${JSON.stringify(piece)})`;
      const sent = session.send('Runtime.evaluate', { expression, uniqueContextId: uniqueId });
      sent.catch(() => {}); // the page has gone meanwhile
    };
    const peer = createPeer({
      post,
      answer: listener.answer,
      hear: listener.hear,
      toBase64: (bytes) => bufferOf(bytes).toString('base64'),
      writeBase64: (text, into) => bufferOf(into).write(text, 'base64'),
    });
    connection = { contextId: id, peer, isThere: false };
    session
      .send('Runtime.addBinding', { name: POST_BINDING, executionContextId: id })
      .catch(() => {});
    post(CONNECTED);
  }

  function leave(): void {
    connection?.peer.end('the window has left its page');
    connection = null;
  }

  session.on('Runtime.executionContextCreated', ({ context }) => {
    const { auxData, origin } = context;
    if (!auxData?.isDefault || auxData.frameId !== frameId || origin !== PAGE_ORIGIN) return;
    leave();
    connect(context);
  });
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    if (executionContextId === connection?.contextId) leave();
  });
  session.on('Runtime.executionContextsCleared', leave);
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name !== POST_BINDING || executionContextId !== connection?.contextId) return;
    const { peer, isThere } = connection;
    connection.isThere = true;
    peer.receive(payload);
    if (isThere) return;
    for (const resolve of waitingForPeer) resolve(peer);
    waitingForPeer = [];
  });

  relayConsole(session, listener.console);
  for (const sent of [
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    session.send('Log.enable'),
  ])
    sent.catch(() => {}); // closed already

  const connected = async () =>
    connection?.isThere
      ? connection.peer
      : new Promise<Peer>((resolve) => {
          waitingForPeer.push(resolve);
        });

  return {
    send: session.send,
    on: session.on,
    async ask(name, value, { userGesture = false } = {}) {
      const peer = await connected();
      if (userGesture) await session.send('Runtime.evaluate', { expression: '0', userGesture });
      return peer.ask(name, value);
    },
    tell(name, value) {
      if (connection?.isThere) connection.peer.tell(name, value);
    },
    isOurs: () => connection !== null,
    async whenThere() {
      await connected();
    },
    end: leave,
  };
}

function bufferOf(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

/**
 * While the browser notes where each error and message comes from, a page's code is read a second
 * time as it starts; so this waits until the page is there.
 */
export function noteOrigins(session: Target['session']): void {
  session.send('Runtime.setMaxCallStackSizeToCapture', { size: 1 }).catch(() => {});
}

function relayConsole(session: Target['session'], write: PageListener['console']): void {
  session.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }) => {
    const at = stackTrace?.callFrames[0];
    write({
      level: LEVELS[type] ?? 'info',
      text: args.map(textOf).join(' '),
      source: at?.url ?? '',
      line: (at?.lineNumber ?? -1) + 1,
    });
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails: fault }) => {
    write({
      level: 'error',
      text: fault.exception ? `${fault.text} ${textOf(fault.exception)}` : fault.text,
      source: fault.url ?? fault.stackTrace?.callFrames[0]?.url ?? '',
      line: fault.lineNumber + 1,
    });
  });
  session.on('Log.entryAdded', ({ entry: { level, text, url, lineNumber } }) => {
    write({ level, text, source: url ?? '', line: (lineNumber ?? -1) + 1 });
  });
}

const LEVELS: Partial<Record<Protocol.Runtime.ConsoleAPICalledEventType, string>> = {
  debug: 'verbose',
  warning: 'warning',
  error: 'error',
  assert: 'error',
};

function textOf({
  type,
  value,
  unserializableValue,
  description,
  preview,
}: Protocol.Runtime.RemoteObject): string {
  if (type === 'string') return value;
  if (preview && preview.subtype !== 'error') {
    const parts = preview.properties.map(({ name, value }) =>
      preview.subtype === 'array' ? value : `${name}: ${value}`,
    );
    return preview.subtype === 'array' ? `[${parts.join(', ')}]` : `{${parts.join(', ')}}`;
  }
  return unserializableValue ?? description ?? String(value);
}
