import { acceleratorText, isPressed } from '../accelerator';
import { MENU_CHANGED, MENU_CHOICE, READ_MENU, type ShownMenuItem } from '../shownMenu';
import { element } from './element';
import { askMain, hearMain, tellMain } from './main';
import { createSurface, whenPageHasBody } from './surface';

/**
 * The application menu, in a row of its own above the page, which gets `--page-height`. The keyboard
 * stays where it was in the page while a menu is open, so that "Paste" finds its place.
 */
export function showMenuBar(): void {
  const bar = createMenuBar((id) => tellMain(MENU_CHOICE, id));
  const show = (items: ShownMenuItem[] | null) => {
    if (items) bar.set(items);
  };
  hearMain(MENU_CHANGED, show);
  askMain(READ_MENU).then((items) => show(items as ShownMenuItem[] | null));
}

const HEIGHT = '1.75rem';

function createMenuBar(choose: (id: number) => void): { set(items: ShownMenuItem[]): void } {
  const { host, root } = createSurface(STYLES);
  const bar = element('div', { role: 'menubar' });
  const backdrop = element('div', { class: 'backdrop' });
  const panel = element('div', { role: 'menu' });
  const spoken = element('div', { class: 'spoken', role: 'status' });
  root.append(bar, spoken);

  let menus: ShownMenuItem[] = [];
  let open: ShownMenuItem | null = null;
  let current: ShownMenuItem | null = null;

  const keyActions: Record<string, () => void> = {
    Escape: close,
    Tab: close,
    F10: close,
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    ArrowRight: () => openBeside(1),
    ArrowLeft: () => openBeside(-1),
    Enter: () => pick(current),
    ' ': () => pick(current),
  };

  addEventListener('keydown', onKeyLast); // before the browser's keys are withheld

  return {
    set(items) {
      if (menus.length === 0) attach();
      menus = items;
      close();
      bar.replaceChildren(...menus.map(menuButton));
    },
  };

  function attach(): void {
    const room = new CSSStyleSheet();
    room.replaceSync(`
      :root { --menu-bar-height: ${HEIGHT}; --page-height: calc(100vh - ${HEIGHT}); }
      body { margin-top: ${HEIGHT} !important; }`);
    document.adoptedStyleSheets.push(room);
    whenPageHasBody(() => document.documentElement.append(host));
    addEventListener('keydown', onKeyFirst, { capture: true });
    addEventListener('keyup', ({ key }) => key === 'Alt' && bar.removeAttribute('data-alt'));
    // The focus moves when a dialog opens by itself.
    for (const event of ['blur', 'resize', 'focusin']) addEventListener(event, close);
    // Else the press would take the focus out of the page.
    host.addEventListener('mousedown', (event) => event.preventDefault());
    backdrop.addEventListener('pointerdown', close);
  }

  function menuButton(menu: ShownMenuItem): HTMLElement {
    const letter = letterOf(menu);
    const at = menu.label.toLowerCase().indexOf(letter);
    const button = element('button', { role: 'menuitem', 'aria-haspopup': 'menu', tabindex: '-1' });
    const underlined = element('u', {}, menu.label.slice(at, at + 1));
    button.append(menu.label.slice(0, at), underlined, menu.label.slice(at + 1));
    button.addEventListener('pointerdown', () => (open === menu ? close() : openMenu(menu)));
    button.addEventListener('pointerenter', () => open && open !== menu && openMenu(menu));
    return button;
  }

  function letterOf(menu: ShownMenuItem): string {
    const taken = menus.slice(0, menus.indexOf(menu)).map(letterOf);
    const letters = [...menu.label.toLowerCase()];
    return letters.find((letter) => !taken.includes(letter)) ?? '';
  }

  function openMenu(menu: ShownMenuItem, first = false): void {
    close();
    open = menu;
    const button = bar.children[menus.indexOf(menu)] as HTMLElement;
    button.setAttribute('aria-expanded', 'true');
    panel.style.left = `${button.offsetLeft}px`;
    panel.setAttribute('aria-label', menu.label);
    panel.replaceChildren(...(menu.submenu ?? []).map(menuRow));
    root.append(backdrop, panel);
    spoken.textContent = menu.label;
    if (first) step(1);
  }

  function close(): void {
    if (!open) return;
    bar.children[menus.indexOf(open)]?.removeAttribute('aria-expanded');
    open = null;
    current = null;
    backdrop.remove();
    panel.remove();
    spoken.textContent = '';
  }

  function menuRow(item: ShownMenuItem): HTMLElement {
    if (item.label === '') return element('div', { role: 'separator' });
    const row = element('div', { role: 'menuitem', 'aria-disabled': String(!item.enabled) });
    row.append(element('span', {}, item.label));
    if (item.keys) row.append(element('kbd', {}, acceleratorText(item.keys)));
    row.addEventListener('pointermove', () => mark(item.enabled ? item : null));
    // Also at the end of one long press that began on the bar.
    row.addEventListener('pointerup', () => pick(item));
    return row;
  }

  function mark(item: ShownMenuItem | null): void {
    if (item === current) return;
    current = item;
    for (const [i, row] of [...panel.children].entries())
      row.toggleAttribute('data-current', open!.submenu![i] === item);
    if (item) spoken.textContent = item.label;
  }

  function pick(item: ShownMenuItem | null): void {
    if (!item?.enabled) return;
    close();
    choose(item.id);
  }

  function step(by: 1 | -1): void {
    const usable = open!.submenu!.filter((item) => item.enabled);
    const from = current ? usable.indexOf(current) : by > 0 ? -1 : 0;
    mark(usable[(from + by + usable.length) % usable.length] ?? null);
  }

  function openBeside(by: 1 | -1): void {
    openMenu(menus[(menus.indexOf(open!) + by + menus.length) % menus.length]!, true);
  }

  /** An open menu has all keys to itself; a closed one takes only those that open it. */
  function onKeyFirst(event: KeyboardEvent): void {
    if (!open) bar.toggleAttribute('data-alt', event.key === 'Alt');
    const opened = open ? null : menuOpenedBy(event);
    if (!open && !opened) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (opened) openMenu(opened, true);
    else press(event.key);
  }

  function menuOpenedBy({ key, altKey, ctrlKey, shiftKey, metaKey }: KeyboardEvent) {
    if (ctrlKey || shiftKey || metaKey) return undefined;
    if (key === 'F10' && !altKey) return menus[0];
    return altKey ? menus.find((menu) => letterOf(menu) === key.toLowerCase()) : undefined;
  }

  function press(key: string): void {
    const action = keyActions[key];
    if (action) action();
    else jumpTo(key.toLowerCase());
  }

  /** To the item that begins with this letter; the only one is chosen at once. */
  function jumpTo(letter: string): void {
    const found = open!.submenu!.filter(
      ({ label, enabled }) => enabled && label.toLowerCase().startsWith(letter),
    );
    if (found.length === 1) pick(found[0]!);
    else if (found.length > 1) mark(found[(found.indexOf(current!) + 1) % found.length]!);
  }

  /** Keys that the page has made use of are not the menu's any more. */
  function onKeyLast(event: KeyboardEvent): void {
    if (event.defaultPrevented) return;
    const items = menus.flatMap((menu) => menu.submenu ?? []);
    const item = items.find(
      ({ keys, keysWork, enabled }) => keys && !keysWork && enabled && isPressed(keys, event),
    );
    if (!item) return;
    event.preventDefault();
    choose(item.id);
  }
}

const STYLES = `
  :host { position: fixed; inset: 0 0 auto; z-index: 2147483646; height: ${HEIGHT}; }
  [role="menubar"] {
    display: flex;
    height: 100%;
    padding: 2px var(--space-1, 4px) 0;
    background: var(--app-surface-sunken, Canvas);
  }
  [role="menubar"] > button {
    padding: 0 var(--space-2, 8px);
    border-radius: var(--radius-sm, 4px);
    color: var(--soft-foreground, CanvasText);
  }
  [role="menubar"] > button:hover { background: var(--tint, transparent); }
  [role="menubar"] > [aria-expanded] {
    background: var(--tint-hover, Highlight);
    color: var(--foreground, CanvasText);
  }
  u { text-decoration: none; }
  [data-alt] u { text-decoration: underline; text-underline-offset: 2px; }
  .backdrop { position: fixed; inset: ${HEIGHT} 0 0; }
  [role="menu"] {
    position: absolute;
    top: calc(100% + 2px);
    min-width: 12rem;
    padding: var(--space-1, 4px);
    border-radius: var(--radius-lg, 8px);
    background: var(--popover, Canvas);
    box-shadow: var(--shadow-float, 0 0 0 1px GrayText);
    user-select: none;
  }
  [role="menu"] > [role="menuitem"] {
    display: flex;
    align-items: center;
    justify-content: space-between;
    gap: var(--space-8, 32px);
    min-height: 1.875rem;
    padding: 4px var(--space-2, 8px);
    border-radius: var(--radius-sm, 4px);
    white-space: nowrap;
  }
  [role="menu"] > [data-current] {
    background: var(--accent, Highlight);
    color: var(--accent-foreground, HighlightText);
  }
  [aria-disabled="true"] { opacity: 0.5; }
  kbd {
    color: var(--muted-foreground, GrayText);
    font: inherit;
    font-size: var(--text-xs, 0.75rem);
  }
  [role="separator"] {
    height: 1px;
    margin: var(--space-1, 4px) calc(var(--space-1, 4px) * -1);
    background: var(--border, GrayText);
  }
  .spoken { position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); }
`;
