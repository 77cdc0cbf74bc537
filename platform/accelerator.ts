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
