import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { View } from '../data/views';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { rescueFocus } from '../ui/focus';
import { PageBoundary } from './PageBoundary';
import { loadPage, loadPagesAhead, usePage } from './pages';

/** The page of a view: it begins at its top, and takes over a focus that went with the page before. */
export function MainContent({ view }: { view: View }) {
  const { t } = useTranslation();
  const Page = usePage(view.kind);
  const [failure, setFailure] = useState<{ view: View; error: unknown } | null>(null);
  const load = useCallback(() => {
    setFailure(null);
    loadPage(view.kind).catch((error) => setFailure({ view, error }));
  }, [view]);
  useEffect(load, [load]);
  useEffect(loadPagesAhead, []);

  // The page before stays until the script of the new one is there.
  const last = useRef<{ view: View; Page: NonNullable<typeof Page> }>(null);
  if (Page) last.current = { view, Page };
  const shown = last.current;

  const main = useRef<HTMLElement>(null);
  const scrolled = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every view begins at its top
  useLayoutEffect(() => {
    // Scrolling costs a layout of the new page, so only a page that was scrolled is taken back.
    if (scrolled.current) main.current?.scrollTo(0, 0);
  }, [shown?.view]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: with every view
  useEffect(() => {
    if (rescueFocus() || !main.current) return;
    // Its heading may come only with what the page is about.
    const observer = new MutationObserver(() => rescueFocus() && observer.disconnect());
    observer.observe(main.current, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, [shown?.view, failure]);

  return (
    <main
      className="content"
      ref={main}
      onScroll={({ currentTarget: page }) => {
        scrolled.current = page.scrollTop > 0;
        page.parentElement?.toggleAttribute('data-scrolled', page.scrollTop > 4);
      }}
    >
      {failure?.view === view ? (
        <div className="page">
          <FailureLine of={failure.error} />
          <div className="empty-action">
            <Button variant="secondary" size="sm" onClick={load}>
              {t('common.retry')}
            </Button>
          </div>
        </div>
      ) : (
        shown && (
          <PageBoundary view={shown.view}>
            <shown.Page view={shown.view} />
          </PageBoundary>
        )
      )}
    </main>
  );
}
