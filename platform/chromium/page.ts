import type { Protocol } from 'devtools-protocol';
import { PAGE_ORIGIN, PAGE_RECEIVER, POST_BINDING } from '../pageNames';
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
}

export interface PageListener {
  answer(name: string, value: unknown): unknown;
  hear(name: string, value: unknown): void;
  console(message: { level: string; text: string; source: string; line: number }): void;
}

/**
 * Joins a page before it loads anything of ours. Only its top frame on the application's own origin
 * is heard: what calls from any other frame comes from another context.
 */
export async function joinPage(
  { id: frameId, session }: Target,
  bridgeScript: string,
  listener: PageListener,
): Promise<Page> {
  let context: { id: number; peer: Peer } | null = null;
  let waitingForPeer: ((peer: Peer) => void)[] = [];

  session.on(
    'Runtime.executionContextCreated',
    ({ context: { id, uniqueId, origin, auxData } }) => {
      if (!auxData?.isDefault || auxData.frameId !== frameId || origin !== PAGE_ORIGIN) return;
      leave();
      const peer = createPeer({
        post(piece) {
          const expression = `${PAGE_RECEIVER}(${JSON.stringify(piece)})`;
          const sent = session.send('Runtime.evaluate', { expression, uniqueContextId: uniqueId });
          sent.catch(() => {}); // the page has gone meanwhile
        },
        answer: listener.answer,
        hear: listener.hear,
        toBase64: (bytes) => bufferOf(bytes).toString('base64'),
        writeBase64: (text, into) => bufferOf(into).write(text, 'base64'),
      });
      context = { id, peer };
      for (const resolve of waitingForPeer) resolve(peer);
      waitingForPeer = [];
    },
  );
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    if (executionContextId === context?.id) leave();
  });
  session.on('Runtime.executionContextsCleared', leave);
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name === POST_BINDING && executionContextId === context?.id) context.peer.receive(payload);
  });

  function leave(): void {
    context?.peer.end('the window has left its page');
    context = null;
  }

  relayConsole(session, listener.console);
  // The process that shows the page next takes over only what the present one has acknowledged.
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
    session.send('Log.enable'),
    session.send('Runtime.addBinding', { name: POST_BINDING }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: bridgeScript }),
  ]);

  return {
    send: session.send,
    on: session.on,
    async ask(name, value, { userGesture = false } = {}) {
      const peer = context?.peer ?? (await new Promise<Peer>((done) => waitingForPeer.push(done)));
      if (userGesture) await session.send('Runtime.evaluate', { expression: '0', userGesture });
      return peer.ask(name, value);
    },
    tell: (name, value) => context?.peer.tell(name, value),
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
