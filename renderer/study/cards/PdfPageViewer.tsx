import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { sessionFileUrl } from '../../../shared/mediaUrl';
import { ToolButton } from '../../parts/ToolButton';
import { useSessionReviewFullscreen } from '../../player/useSessionReviewFullscreen';
import styles from './sources.module.css';

/** A page of the document that a session was made from, with the way to the others. */
export function PdfPageViewer({ sessionId, pageNum }: { sessionId: string; pageNum: number }) {
  const { t } = useTranslation();
  const { doc, pageCount, error } = usePdfDoc(sessionId);
  const frame = useRef<HTMLDivElement>(null);
  const { isFullscreen, showEscHint, toggleFullscreen } = useSessionReviewFullscreen(frame);
  const [wanted, setWanted] = useState(pageNum);
  useEffect(() => setWanted(pageNum), [pageNum]);
  const total = pageCount || 1;
  const page = doc ? Math.min(Math.max(1, wanted), total) : wanted;
  return (
    <div ref={frame} className={styles.pdf}>
      {showEscHint && <p className={styles.escape}>{t('review.fullscreen.escHint')}</p>}
      <div className={styles.page}>
        {error && <p>{t('study.source.pdfFailed')}</p>}
        {!error && !doc && <p>{t('study.source.loading')}</p>}
        {doc && <PdfPage doc={doc} page={page} />}
      </div>
      <div className={styles.pdfBar}>
        <ToolButton
          icon="chevron-left"
          title={t('study.source.prevPage')}
          disabled={page <= 1}
          onClick={() => setWanted(page - 1)}
        />
        <span aria-live="polite">{t('study.source.pageOf', { page, total })}</span>
        <ToolButton
          icon="chevron-right"
          title={t('study.source.nextPage')}
          disabled={page >= total}
          onClick={() => setWanted(page + 1)}
        />
        <ToolButton
          icon={isFullscreen ? 'minimise' : 'maximise'}
          title={t('study.clip.fullscreen')}
          onClick={toggleFullscreen}
        />
      </div>
    </div>
  );
}

export function usePdfDoc(sessionId: string) {
  const [state, setState] = useState<{ doc: PDFDocumentProxy | null; error: boolean }>(UNOPENED);
  useEffect(() => {
    let isWanted = true;
    let close = () => {};
    setState(UNOPENED);
    const open = async () => {
      const { openPdf } = await import('./pdf');
      if (!isWanted) return;
      const opening = openPdf(sessionFileUrl(sessionId, 'source.pdf'));
      close = opening.close;
      const doc = await opening.document;
      if (isWanted) setState({ doc, error: false });
    };
    open().catch((failure) => {
      if (!isWanted) return;
      console.warn('[pdf]', failure);
      setState({ doc: null, error: true });
    });
    return () => {
      isWanted = false;
      close();
    };
  }, [sessionId]);
  return { ...state, pageCount: state.doc?.numPages ?? 0 };
}

const UNOPENED = { doc: null, error: false };

/** Drawn as sharp as the screen is, and anew when its width changes. */
function PdfPage({ doc, page }: { doc: PDFDocumentProxy; page: number }) {
  const { t } = useTranslation();
  const canvas = useRef<HTMLCanvasElement>(null);
  const [width, setWidth] = useState(0);
  useEffect(() => {
    const area = canvas.current?.parentElement;
    if (!area) return;
    const observer = new ResizeObserver(([entry]) => setWidth(entry?.contentRect.width ?? 0));
    observer.observe(area);
    return () => observer.disconnect();
  }, []);

  useEffect(() => {
    if (width === 0) return;
    let cancel = () => {};
    let isWanted = true;
    const draw = async () => {
      const drawn = await doc.getPage(page);
      const { current: target } = canvas;
      if (!isWanted || !target) return;
      const scale = (width / drawn.getViewport({ scale: 1 }).width) * (devicePixelRatio || 1);
      const viewport = drawn.getViewport({ scale: Math.max(0.2, scale) });
      // Drawn out of sight first: the page before stays until the next is there.
      const sheet = document.createElement('canvas');
      sheet.width = Math.ceil(viewport.width);
      sheet.height = Math.ceil(viewport.height);
      const task = drawn.render({ canvas: sheet, viewport });
      cancel = () => task.cancel();
      await task.promise;
      if (!isWanted) return;
      target.width = sheet.width;
      target.height = sheet.height;
      target.getContext('2d')?.drawImage(sheet, 0, 0);
    };
    // A drawing that was cancelled fails too; of the others the worker has told.
    draw().catch(() => {});
    return () => {
      isWanted = false;
      cancel();
    };
  }, [doc, page, width]);

  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label={t('study.source.pageOf', { page, total: doc.numPages })}
    />
  );
}
