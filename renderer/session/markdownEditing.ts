import { strikethrough, tables } from '@joplin/turndown-plugin-gfm';
import TurndownService from 'turndown';
import { markdownBlocks, markdownToHtml } from '../parts/markdown';

/** A stretch of the source, and what it looked like when it was last read. */
interface Piece {
  source: string;
  shown: Element;
  /** What stands before the next piece: blank lines, and what nobody sees. */
  after: string;
  next?: Piece;
  /** What another source would look like in this place. */
  render: (source: string) => Element | null;
}

/**
 * Fills an editable element with a text. The function it returns reads the text back: what the user
 * left alone is the same letter by letter, a corrected word changes that word, and only what was
 * built anew is written in this program's own form.
 */
export function openMarkdown(root: HTMLElement, markdown: string): () => string {
  const pieces = new Map<Node, Piece>();
  const addPiece = (
    element: Element,
    raw: string,
    last: Piece | undefined,
    render: Piece['render'],
  ): Piece => {
    const source = raw.trimEnd();
    const piece = { source, shown: copyOf(element), after: raw.slice(source.length), render };
    if (last) last.next = piece;
    pieces.set(element, piece);
    return piece;
  };

  root.replaceChildren();
  let head = '';
  let last: Piece | undefined;
  for (const { raw, html, items } of markdownBlocks(markdown)) {
    const element = elementOf(html);
    if (element) {
      root.append(element);
      last = addPiece(element, raw, last, blockOf);
      const rows: Piece[] = [];
      for (const [index, item] of items.entries()) {
        const row = element.children[index];
        if (!row) break;
        // How an item looks depends on its list.
        const render = (source: string) => {
          const list = rows.map((one, at) => (at === index ? source : one.source) + one.after);
          return blockOf(list.join(''))?.children[index] ?? null;
        };
        rows.push(addPiece(row, item, rows.at(-1), render));
      }
    } else if (last) {
      last.after += raw;
    } else {
      head += raw;
    }
  }

  const sourceOf = (piece: Piece, element: Element): string => {
    if (look(element) !== look(piece.shown)) {
      piece.source = element.matches('ul, ol')
        ? join(element, '\n')
        : (withChangedWords(piece, element) ?? written(element, piece.source));
      piece.shown = copyOf(element);
    }
    return piece.source;
  };
  const join = (parent: Element, gap: string, end = ''): string => {
    let text = '';
    let before: Piece | undefined;
    for (const node of parent.childNodes) {
      const piece = pieces.get(node);
      const source = piece ? sourceOf(piece, node as Element) : written(node, before?.source);
      if (!source) continue;
      const areNeighbours = piece !== undefined && before?.next === piece;
      text += text && (areNeighbours ? before?.after : gap);
      text += source;
      before = piece;
    }
    // The end of the source is kept like any other gap.
    return text + (before && !before.next ? before.after : end);
  };

  return () => {
    const text = head + join(root, '\n\n', '\n');
    return markdown.includes('\r\n') ? text.replaceAll('\n', '\r\n') : text;
  };
}

// ---- A changed word

/** The source with the same words changed as on the page; null when more than words changed. */
function withChangedWords({ source, shown, render }: Piece, element: Element): string | null {
  const known = copyOf(shown);
  const before = textsOf(known);
  const after = textsOf(copyOf(element));
  if (before.length !== after.length) return null;
  let changed = source;
  for (const [index, text] of before.entries()) {
    const wanted = after[index]!.data;
    if (text.data === wanted) continue;
    const places = placesOf(changed, text.data, wanted);
    text.data = wanted;
    // The right place is the one that then looks like the page.
    const found = places.find((place) => look(render(place)) === look(known));
    if (found === undefined) return null;
    changed = found;
  }
  return look(known) === look(element) ? changed : null;
}

const CONTEXT_CHARS = [Number.POSITIVE_INFINITY, 24, 8, 2, 0];
const MOST_PLACES = 60;

/** The sources with the change made in each place where it may belong, the likeliest first. */
function placesOf(source: string, before: string, after: string): string[] {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let end = 0;
  while (end < most - start && before.at(-1 - end) === after.at(-1 - end)) end++;

  const removed = before.slice(start, before.length - end);
  // The browser writes a no-break space where another would not show.
  const typed = after.slice(start, after.length - end).replaceAll('\u00a0', ' ');
  const places = new Set<string>();
  for (const chars of CONTEXT_CHARS) {
    const left = before.slice(Math.max(0, start - chars), start);
    const right = before.slice(before.length - end).slice(0, chars);
    const old = left + removed + right;
    for (let at = old ? source.indexOf(old) : -1; at >= 0; at = source.indexOf(old, at + 1)) {
      const from = at + left.length;
      for (const inserted of [typed, typed.replace(/[\\`*_~[\]<>#|]/g, '\\$&')]) {
        places.add(source.slice(0, from) + inserted + source.slice(from + removed.length));
      }
      if (places.size >= MOST_PLACES) return [...places];
    }
  }
  return [...places];
}

// ---- What was built anew

const plainWriter = createWriter((text) => text);
const carefulWriter = createWriter();

/**
 * The markdown of an element, in the manner of the source that stood there or before it. Signs that
 * markdown would take for its own are escaped only where it really would.
 */
function written(node: Node, like = ''): string {
  const shown = document.createElement('div');
  shown.append(inItsList(node));
  const plain = plainWriter.turndown(shown);
  const isRead = blockOf(plain)?.textContent?.trim() === shown.textContent?.trim();
  const text = isRead ? plain : carefulWriter.turndown(shown);

  if (node.nodeName === 'LI') {
    // Another marker would begin another list.
    const [, bullet = '-', point = '.'] = /^\s*(?:([*+-])|\d+([.)]))/.exec(like) ?? [];
    return text.replace(/^-/, bullet).replace(/^(\d+)\./, `$1${point}`);
  }
  // A code block keeps the language it was marked with, which the page doesn't show.
  const [, language = ''] = /^`{3,}([^`\n]+)/.exec(like) ?? [];
  return node.nodeName === 'PRE' ? text.replace(/^```(?=\n)/, `\`\`\`${language}`) : text;
}

function createWriter(escaped?: (text: string) => string): TurndownService {
  const writer = new TurndownService({
    headingStyle: 'atx',
    hr: '---',
    br: '',
    bulletListMarker: '-',
    codeBlockStyle: 'fenced',
    emDelimiter: '*',
  });
  writer.use([strikethrough, tables]);
  if (escaped) writer.escape = escaped;
  return writer.addRule('item', {
    filter: 'li',
    replacement(content, item) {
      const list = item.parentNode as HTMLElement;
      const place = Number(list.getAttribute('start') ?? 1) + [...list.childNodes].indexOf(item);
      const marker = list.nodeName === 'OL' ? `${place}. ` : '- ';
      const text = content
        .trim()
        .replace(/^☑ ?/, '[x] ')
        .replace(/^☐ ?/, '[ ] ')
        .replace(/\n+(?= *(?:-|\d+\.) )/g, '\n')
        .replace(/\n(?=.)/g, `\n${' '.repeat(marker.length)}`);
      return `${marker}${text}${item.nextSibling ? '\n' : ''}`;
    },
  });
}

/** An item alone is written with the marker that it has in its list. */
function inItsList(node: Node): Node {
  const list = node.parentNode;
  if (node.nodeName !== 'LI' || !(list instanceof HTMLElement)) return node.cloneNode(true);
  const alone = list.cloneNode() as HTMLElement;
  const first = Number(list.getAttribute('start') ?? 1);
  alone.setAttribute('start', String(first + [...list.childNodes].indexOf(node as ChildNode)));
  alone.append(node.cloneNode(true));
  return alone;
}

// ---- Elements

function blockOf(source: string): Element | null {
  return elementOf(markdownToHtml(source));
}

/** One element for a block, or null when there is nothing to see. */
function elementOf(html: string): Element | null {
  const { content } = Object.assign(document.createElement('template'), { innerHTML: html });
  for (const text of textsOf(content)) {
    // Lines of the HTML itself, which an editor would take for text.
    if (!text.parentElement?.closest('pre')) text.data = text.data.replace(/^\n+|\n+$/g, '');
    if (!text.data) text.remove();
  }
  if (!content.textContent?.trim() && !content.querySelector('img, hr')) return null;
  const [only, second] = content.childNodes;
  if (only instanceof Element && !second) return only;
  const group = document.createElement('div');
  group.append(content);
  return group;
}

function textsOf(node: Node): Text[] {
  const walker = document.createTreeWalker(node, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts;
}

/** Typing may leave a text in several nodes. */
function copyOf(element: Element): Element {
  const copy = element.cloneNode(true) as Element;
  copy.normalize();
  return copy;
}

/** The same for elements that show the same, whatever spaces and breaks the browser keeps for the caret. */
function look(element: Element | null): string {
  const html = element?.outerHTML.replaceAll('&nbsp;', ' ') ?? '';
  return html.replace(/(?: |<br>)+(?=<\/?(?:p|li|ul|ol|h[1-6]|td|th|div|blockquote)\b)/g, '');
}
