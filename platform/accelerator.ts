export interface Accelerator {
  control: boolean;
  shift: boolean;
  alt: boolean;
  meta: boolean;
  /** One printable character in lower case, or a name such as "F5", "Delete" or "PageUp". */
  key: string;
}

type Modifier = 'control' | 'shift' | 'alt' | 'meta';

const MODIFIERS: Record<string, Modifier> = {
  ctrl: 'control',
  control: 'control',
  shift: 'shift',
  alt: 'alt',
  option: 'alt',
  altgr: 'alt',
  cmd: 'meta',
  command: 'meta',
  super: 'meta',
  meta: 'meta',
};

const NAMED_KEYS: Record<string, string> = {
  plus: '+',
  space: ' ',
  esc: 'Escape',
  return: 'Enter',
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
};
for (const name of ['Escape', 'Enter', 'Tab', 'Backspace', 'Delete', 'Insert', 'Home', 'End'])
  NAMED_KEYS[name.toLowerCase()] = name;
for (const name of ['PageUp', 'PageDown', 'PrintScreen']) NAMED_KEYS[name.toLowerCase()] = name;
for (let n = 1; n <= 24; n++) NAMED_KEYS[`f${n}`] = `F${n}`;

/** Reads a text such as "CommandOrControl+Shift+R"; throws when it names no key. */
export function parseAccelerator(text: string, isMac: boolean): Accelerator {
  const accelerator = { control: false, shift: false, alt: false, meta: false, key: '' };
  // "Ctrl++" means the plus key
  for (const part of text.trim().replace(/\+\+$/, '+Plus').split('+')) {
    const name = part.trim().toLowerCase();
    const modifier = /^(cmd|command)or(ctrl|control)$/.test(name)
      ? isMac
        ? 'meta'
        : 'control'
      : MODIFIERS[name];
    const key = NAMED_KEYS[name] ?? ([...name].length === 1 ? name : undefined);
    if (modifier) accelerator[modifier] = true;
    else if (key && !accelerator.key) accelerator.key = key;
    else throw new Error(`"${part.trim()}" is no key`);
  }
  if (!accelerator.key) throw new Error(`"${text}" names no key`);
  return accelerator;
}

export interface KeyPress {
  key: string;
  /** The key's place on the keyboard, such as "KeyR". */
  code: string;
  ctrlKey: boolean;
  shiftKey: boolean;
  altKey: boolean;
  metaKey: boolean;
}

export function isPressed(accelerator: Accelerator, press: KeyPress): boolean {
  const { key } = accelerator;
  const isLetter = /^[a-z]$/.test(key);
  // Keyboards without Latin letters have them by their place; signs may need Shift for themselves.
  const pressed =
    isLetter && press.key.charCodeAt(0) > 0x7f
      ? press.code.replace(/^Key/, '').toLowerCase()
      : press.key.length === 1
        ? press.key.toLowerCase()
        : press.key;
  const isSign = key.length === 1 && !/^[a-z0-9 ]$/.test(key);
  return (
    pressed === key &&
    press.ctrlKey === accelerator.control &&
    press.altKey === accelerator.alt &&
    press.metaKey === accelerator.meta &&
    (press.shiftKey === accelerator.shift || isSign)
  );
}

/** As a menu shows it, such as "Ctrl+Shift+R". */
export function acceleratorText({ control, shift, alt, meta, key }: Accelerator): string {
  const name = key === ' ' ? 'Space' : key.length === 1 ? key.toUpperCase() : key;
  return [control && 'Ctrl', alt && 'Alt', shift && 'Shift', meta && 'Meta', name]
    .filter((part) => part !== false)
    .join('+');
}
