import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join, sep } from 'node:path';

export interface PageTexts {
  /** Counted from 1. */
  firstPage: number;
  texts: string[];
}

/** The text of the pages from `start` to `end`; of all when that is no range. */
export async function pdfPages(path: string, start?: number, end?: number): Promise<PageTexts> {
  // The reader looks for what only drawing needs.
  for (const name of ['DOMMatrix', 'ImageData', 'Path2D']) {
    (globalThis as Record<string, unknown>)[name] ??= class {};
  }
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  const loading = getDocument({
    data: new Uint8Array(await readFile(path)),
    useSystemFonts: false,
    verbosity: VerbosityLevel.ERRORS,
    // Many a Chinese or Japanese document names its characters by these.
    cMapUrl: join(library, 'cmaps') + sep,
  });
  try {
    const document = await loading.promise;
    const [first, last] = pageRange(document.numPages, start, end);
    const texts: string[] = [];
    for (let number = first; number <= last; number++) {
      const page = await document.getPage(number);
      const { items } = await page.getTextContent();
      const runs = items.map((item) => ('str' in item ? item.str + (item.hasEOL ? ' ' : '') : ''));
      texts.push(runs.join('').replace(/\s+/g, ' ').trim());
      page.cleanup();
    }
    return { firstPage: first, texts };
  } finally {
    await loading.destroy();
  }
}

export function pageRange(pages: number, start = 1, end = pages): [first: number, last: number] {
  const first = Math.max(1, Math.floor(start));
  const last = Math.min(pages, Math.floor(end));
  return last >= first ? [first, last] : [1, pages];
}
