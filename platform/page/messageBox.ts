import type { ShownMessage } from '../shownDialogs';
import { element } from './element';
import { showModal } from './modal';

/** Settles with the index of the chosen button. */
export function showMessageBox(box: ShownMessage): Promise<number> {
  return showModal<number>(STYLES, (answer) => {
    const buttons = box.buttons.map((label, i) => {
      const button = element('button', i === box.defaultIndex ? { class: 'main' } : {}, label);
      button.addEventListener('click', () => answer(i));
      return button;
    });
    const text = element('div', {}, element('h2', {}, box.message), element('p', {}, box.detail));
    const head = element('header', {}, text);
    if (box.icon) head.prepend(element('img', { src: box.icon, alt: '' }));
    return {
      label: box.title || box.message,
      parts: [head, element('footer', {}, ...buttons)],
      dismissed: box.cancelIndex,
      focus: buttons[box.defaultIndex]!,
      onKey({ key }) {
        const step = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[key];
        if (!step) return false;
        const focused = buttons.findIndex((button) => button.matches(':focus'));
        buttons[(focused + step + buttons.length) % buttons.length]!.focus();
        return true;
      },
    };
  });
}

const STYLES = `
  header { display: flex; gap: var(--space-4, 16px); }
  img { flex: none; width: 3rem; height: 3rem; }
  p {
    margin: var(--space-1, 4px) 0 0;
    color: var(--muted-foreground, GrayText);
    white-space: pre-line;
    overflow-wrap: anywhere;
  }
`;
