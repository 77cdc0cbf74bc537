import { type AppWindow, platform } from '../../../platform';
import { type EventPayload, events } from '../../../shared/events';
import { wireEvent } from '../../../shared/wire';

const READY_WITHIN_MS = 20_000;

interface CaptureWindow {
  window: AppWindow;
  ready: Promise<void>;
  markReady: () => void;
  isReady: boolean;
}

/** The hidden window that takes a recording's pictures and video; made when first needed. */
let current: CaptureWindow | null = null;
let lastSent: Promise<void> = Promise.resolve();

/** Settles once the command has left, or the window is gone. Commands leave in the order of the calls. */
export function sendCaptureCommand(payload: EventPayload<'capture:command'>): Promise<void> {
  const checked = events['capture:command'].safeParse(payload);
  if (!checked.success) {
    const count = checked.error.issues.length;
    console.error(`[capture:command] payload validation failed (${count} issues)`);
    return Promise.resolve();
  }
  const sent = lastSent.then(async () => {
    await ensureCaptureWindow();
    if (current && !current.window.isDestroyed()) {
      current.window.send(wireEvent('capture:command'), checked.data);
    }
  });
  lastSent = sent.catch(() => {});
  return sent;
}

/** Settles when the window's page listens. */
export function ensureCaptureWindow(): Promise<void> {
  if (current?.window.isDestroyed()) current = null;
  current ??= openCaptureWindow();
  return current.ready;
}

/** False when the page was ready before: it has crashed and was loaded again. */
export function markCaptureRendererReady(): boolean {
  if (!current || current.isReady) return false;
  current.isReady = true;
  current.markReady();
  return true;
}

function destroyCaptureWindow(): void {
  const window = current?.window;
  current = null;
  if (window && !window.isDestroyed()) window.close();
}

function openCaptureWindow(): CaptureWindow {
  const window = platform.windows.open({
    query: { capture: '1' },
    width: 320,
    height: 240,
    hidden: true,
    skipTaskbar: true,
  });
  window.on('console', ({ level, text, source, line }) => {
    console.error(`[capture ${level}] ${text}  (${source}:${line})`);
  });
  let markReady = () => {};
  const ready = new Promise<void>((resolve, reject) => {
    const fail = (reason: string) => {
      clearTimeout(timer);
      if (current?.window === window) destroyCaptureWindow();
      reject(new Error(reason));
    };
    const timer = setTimeout(() => fail('capture window did not become ready'), READY_WITHIN_MS);
    window.on('load-failed', ({ description }) => {
      fail(`capture window failed to load: ${description}`);
    });
    window.on('closed', () => fail('capture window was closed'));
    markReady = () => {
      clearTimeout(timer);
      resolve();
    };
  });
  // Whoever waits for it hears of a failure; nobody may be waiting.
  ready.catch(() => {});
  return { window, ready, markReady, isReady: false };
}
