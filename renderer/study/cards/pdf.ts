import { GlobalWorkerOptions, getDocument, type PDFDocumentProxy } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';

// Big, so that it is loaded only with the first page that is shown.

GlobalWorkerOptions.workerSrc = workerUrl;

/** What some documents leave to the reader: East Asian character maps, common fonts, decoders of scans. */
const FILES = import.meta.glob<string>(
  '../../../node_modules/pdfjs-dist/{cmaps/*.bcmap,standard_fonts/*.{pfb,ttf},wasm/*.wasm}',
  { query: '?url&no-inline', import: 'default', eager: true },
);
const ADDRESSES = new Map(
  Object.entries(FILES).map(([path, url]) => [path.slice(path.lastIndexOf('/') + 1), url]),
);

class Files {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const response = await fetch(ADDRESSES.get(filename) ?? filename);
    if (!response.ok) throw new Error(`${filename}: ${response.status}`);
    return new Uint8Array(await response.arrayBuffer());
  }
}

/** Returns the document to come, and the way to let it go. */
export function openPdf(url: string): { document: Promise<PDFDocumentProxy>; close: () => void } {
  const task = getDocument({
    url,
    BinaryDataFactory: Files,
    useWorkerFetch: false,
    isEvalSupported: false,
  });
  return { document: task.promise, close: () => void task.destroy().catch(() => {}) };
}
