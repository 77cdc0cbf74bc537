import {
  type FileChoice,
  type FolderEntry,
  type FolderListing,
  LIST_FOLDER,
  type ShownFileDialog,
} from '../shownDialogs';
import { element } from './element';
import { askMain } from './main';
import { showModal } from './modal';

export function showFileDialog(dialog: ShownFileDialog): Promise<FileChoice | null> {
  return showModal<FileChoice | null>(STYLES, (answer) => {
    const { kind, texts } = dialog;
    const path = element('output');
    const up = element('button', { title: texts.up, 'aria-label': texts.up }, '↑');
    const list = element('div', { role: 'listbox', tabindex: '0', 'aria-label': dialog.title });
    const name = element('input', { spellcheck: 'false' });
    const cancel = element('button', {}, texts.cancel);
    const confirm = element('button', { class: 'main' }, texts.confirm);
    let listing: FolderListing = { path: dialog.folder, parent: null, entries: [] };
    let current: FolderEntry | null = null;

    name.value = dialog.name;
    name.addEventListener('input', showWhetherDone);
    up.addEventListener('click', goUp);
    cancel.addEventListener('click', () => answer(null));
    confirm.addEventListener('click', choose);
    void open(dialog.folder);

    const isSave = kind === 'save';
    return {
      label: dialog.title,
      parts: [
        element('h2', {}, dialog.title),
        element('header', {}, up, path),
        element('main', {}, element('nav', {}, ...dialog.places.map(placeButton)), list),
        ...(isSave ? [element('label', {}, texts.name, name)] : []),
        element('footer', {}, cancel, confirm),
      ],
      dismissed: null,
      focus: isSave ? name : list,
      onKey: (event) => (name.matches(':focus') ? keyInName(event) : keyInList(event)),
    };

    async function open(folder: string): Promise<void> {
      try {
        listing = (await askMain(LIST_FOLDER, folder)) as FolderListing;
      } catch {
        return; // one that may not be read: the last one stays
      }
      path.textContent = listing.path;
      up.disabled = !listing.parent;
      list.replaceChildren(...listing.entries.map(entryRow));
      if (listing.entries.length === 0) list.append(element('p', {}, texts.empty));
      mark(null);
    }

    function goUp(): void {
      if (listing.parent) void open(listing.parent);
    }

    function placeButton(place: FolderEntry): HTMLElement {
      const button = element('button', {}, place.name);
      button.addEventListener('click', () => open(place.path));
      return button;
    }

    function entryRow(entry: FolderEntry): HTMLElement {
      const row = element('div', { role: 'option' }, entry.name);
      if (entry.isFolder) row.className = 'folder';
      row.addEventListener('click', () => mark(entry));
      row.addEventListener('dblclick', () => enter(entry));
      return row;
    }

    function mark(entry: FolderEntry | null): void {
      current = entry;
      const rows = [...list.children];
      for (const [i, row] of rows.entries())
        row.setAttribute('aria-selected', String(!!entry && listing.entries[i] === entry));
      if (entry) rows[listing.entries.indexOf(entry)]!.scrollIntoView({ block: 'nearest' });
      if (entry && !entry.isFolder && isSave) name.value = entry.name;
      showWhetherDone();
    }

    function showWhetherDone(): void {
      confirm.disabled = isSave && name.value.trim() === '';
    }

    function enter(entry: FolderEntry | null): void {
      if (entry?.isFolder) void open(entry.path);
      else choose();
    }

    function choose(): void {
      if (confirm.disabled) return;
      if (isSave) answer({ folder: listing.path, name: name.value.trim() });
      else answer({ folder: current?.path ?? listing.path, name: '' });
    }

    function keyInName({ key }: KeyboardEvent): boolean {
      if (key === 'Enter') choose();
      return key === 'Enter';
    }

    function keyInList({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
      if (!list.matches(':focus') || ctrlKey || altKey || metaKey) return false;
      const { entries } = listing;
      const at = current ? entries.indexOf(current) : -1;
      if (key === 'ArrowDown') mark(entries[at + 1] ?? current);
      else if (key === 'ArrowUp') mark(entries[at - 1] ?? current);
      else if (key === 'Enter') enter(current);
      else if (key === 'Backspace') goUp();
      else if (key.length === 1) mark(startingWith(key, at) ?? current);
      else return false;
      return true;
    }

    /** The next one after the current that begins with this letter. */
    function startingWith(letter: string, at: number): FolderEntry | undefined {
      const { entries } = listing;
      return [...entries.slice(at + 1), ...entries.slice(0, at + 1)].find((entry) =>
        entry.name.toLowerCase().startsWith(letter.toLowerCase()),
      );
    }
  });
}

const STYLES = `
  dialog { width: min(100% - 3rem, 38rem); }
  header { display: flex; align-items: center; gap: var(--space-2, 8px); margin: var(--space-3, 12px) 0 var(--space-2, 8px); }
  header > button { width: 1.875rem; height: 1.875rem; border-radius: var(--radius, 6px); text-align: center; }
  output { overflow: hidden; color: var(--muted-foreground, GrayText); text-overflow: ellipsis; white-space: nowrap; direction: rtl; unicode-bidi: plaintext; }
  main { display: grid; grid-template-columns: 9rem minmax(0, 1fr); gap: var(--space-4, 16px); }
  nav { display: flex; flex-direction: column; }
  nav > button, [role="option"] {
    min-height: 1.875rem;
    padding: 5px var(--space-2, 8px);
    overflow: hidden;
    border-radius: var(--radius-sm, 4px);
    text-overflow: ellipsis;
    white-space: nowrap;
  }
  nav > button { color: var(--soft-foreground, CanvasText); }
  nav > button:hover, header > button:hover { background: var(--tint-hover, transparent); }
  [role="listbox"] { height: 16rem; overflow-y: auto; scrollbar-width: thin; user-select: none; }
  [role="option"] { color: var(--muted-foreground, GrayText); }
  [role="option"].folder { color: var(--foreground, CanvasText); }
  [role="option"].folder::after { content: " ›"; color: var(--muted-foreground, GrayText); }
  [role="option"]:hover { background: var(--tint, transparent); }
  [role="option"][aria-selected="true"] { background: var(--accent, Highlight); color: var(--accent-foreground, HighlightText); }
  [role="listbox"] > p { margin: 5px var(--space-2, 8px); color: var(--muted-foreground, GrayText); }
  label { display: block; margin-top: var(--space-4, 16px); color: var(--soft-foreground, CanvasText); font-weight: var(--weight-medium, 500); }
  input {
    display: block;
    width: 100%;
    height: var(--control, 2.25rem);
    padding: 0 2px;
    border: 0;
    border-bottom: 1px solid var(--input, GrayText);
    background: none;
    font-size: var(--text-base, 0.875rem);
    font-weight: 400;
  }
`;
