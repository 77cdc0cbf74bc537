import { type Accelerator, parseAccelerator } from '../accelerator';
import type { Shortcuts } from '../index';
import { hasXDisplay, openXDisplay, type XDisplay } from './x11Display';

/**
 * Global shortcuts are grabbed from the X server. A Wayland session gives its keys to nobody, and
 * on the other systems the layer can't ask for them: there every shortcut counts as not taken.
 */
export const shortcuts: Shortcuts = {
  async register(text, onPress) {
    const accelerator = parseAccelerator(text, process.platform === 'darwin');
    if (!hasXDisplay() || process.env.XDG_SESSION_TYPE === 'wayland') return false;
    return inTurn(() => grab(text, accelerator, onPress));
  },
  unregister(text) {
    void inTurn(() => release(text));
  },
};

interface Grab {
  keycode: number;
  modifiers: number;
  onPress: () => void;
}

const SHIFT = 1;
const CAPS_LOCK = 2;
const CONTROL = 4;
const ALT = 8;
const NUM_LOCK = 16;
const SUPER = 64;
/** The server compares the whole modifier state, so each key is grabbed with every lock state. */
const LOCK_STATES = [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK];

const grabs = new Map<string, Grab>();
let display: XDisplay | null = null;
let lastOperation: Promise<unknown> = Promise.resolve();

function inTurn<T>(operation: () => Promise<T>): Promise<T> {
  const result = lastOperation.then(operation);
  lastOperation = result.catch(() => {});
  return result;
}

async function grab(text: string, accelerator: Accelerator, onPress: () => void): Promise<boolean> {
  if (grabs.has(text)) return false;
  display ??= await connect().catch(() => null);
  if (!display) return false;
  const keycode = await keycodeOf(display, accelerator.key);
  const modifiers =
    (accelerator.shift ? SHIFT : 0) |
    (accelerator.control ? CONTROL : 0) |
    (accelerator.alt ? ALT : 0) |
    (accelerator.meta ? SUPER : 0);
  const { root, request } = display;
  const taken =
    keycode !== null &&
    (await Promise.all(
      LOCK_STATES.map((locks) => request('GrabKey', root, 0, modifiers | locks, keycode, 1, 1)),
    ).then(
      () => true,
      () => false, // another program holds it
    ));
  if (taken) grabs.set(text, { keycode, modifiers, onPress });
  else if (keycode !== null) await ungrab(display, keycode, modifiers);
  closeWhenIdle();
  return taken;
}

async function release(text: string): Promise<void> {
  const held = grabs.get(text);
  if (!held || !display) return;
  grabs.delete(text);
  await ungrab(display, held.keycode, held.modifiers);
  closeWhenIdle();
}

async function ungrab(from: XDisplay, keycode: number, modifiers: number): Promise<void> {
  await Promise.allSettled(
    LOCK_STATES.map((locks) => from.request('UngrabKey', from.root, keycode, modifiers | locks)),
  );
}

async function connect(): Promise<XDisplay> {
  const opened = await openXDisplay();
  let releasedAt = -1;
  opened.onEvent((event) => {
    if (event.name === 'KeyRelease') releasedAt = event.time;
    // A key held down repeats as release and press in the same millisecond.
    if (event.name !== 'KeyPress' || event.time === releasedAt) return;
    const modifiers = event.buttons & (SHIFT | CONTROL | ALT | SUPER);
    for (const held of grabs.values())
      if (held.keycode === event.keycode && held.modifiers === modifiers) held.onPress();
  });
  opened.onEnd(() => {
    if (display !== opened) return;
    display = null;
    grabs.clear();
  });
  return opened;
}

function closeWhenIdle(): void {
  if (grabs.size > 0 || !display) return;
  const idle = display;
  display = null;
  idle.close();
}

const KEY_SYMBOLS: Record<string, number> = {
  Backspace: 0xff08,
  Tab: 0xff09,
  Enter: 0xff0d,
  Escape: 0xff1b,
  Home: 0xff50,
  ArrowLeft: 0xff51,
  ArrowUp: 0xff52,
  ArrowRight: 0xff53,
  ArrowDown: 0xff54,
  PageUp: 0xff55,
  PageDown: 0xff56,
  End: 0xff57,
  PrintScreen: 0xff61,
  Insert: 0xff63,
  Delete: 0xffff,
};

async function keycodeOf(from: XDisplay, key: string): Promise<number | null> {
  const functionKey = /^F(\d+)$/.exec(key);
  const codePoint = key.codePointAt(0)!;
  const symbol =
    KEY_SYMBOLS[key] ??
    (functionKey
      ? 0xffbd + Number(functionKey[1])
      : codePoint < 0x100
        ? codePoint
        : 0x1000000 + codePoint);
  const { first, last } = from.keycodes;
  const rows = await from.request<number[][]>('GetKeyboardMapping', first, last - first + 1);
  const plain = rows.findIndex((symbols) => symbols[0] === symbol);
  const any = plain >= 0 ? plain : rows.findIndex((symbols) => symbols.includes(symbol));
  return any >= 0 ? first + any : null;
}
