import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { CardSource as Source } from '../../../shared/cardSources';
import { formatSec } from '../../data/format';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import { LectureClipPlayer } from './LectureClipPlayer';
import { PdfPageViewer } from './PdfPageViewer';
import styles from './sources.module.css';

/**
 * Opens what a card or a question was drawn from: the page, the moment or the text. Draws nothing when
 * nobody knows. In a row with other things, what is opened takes a line of its own below them.
 */
export function CardSource({ sessionId, ...source }: Source & { sessionId?: string }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const opened = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const { current: view } = opened;
    if (!isOpen || !view) return;
    // A page takes its height only once it has loaded.
    const observer = new ResizeObserver(() => view.scrollIntoView({ block: 'nearest' }));
    observer.observe(view);
    return () => observer.disconnect();
  }, [isOpen]);

  const { pageNum, seekSec, sourceText } = source;
  let icon: IconName = 'file-text';
  let label: string;
  let view: () => ReactNode;
  if (sessionId && pageNum !== undefined) {
    label = t('study.source.viewPage', { page: pageNum });
    view = () => <PdfPageViewer sessionId={sessionId} pageNum={pageNum} />;
  } else if (sessionId && seekSec !== undefined) {
    icon = 'play';
    label = t('study.clip.playFromLecture', { time: formatSec(seekSec) });
    view = () => <LectureClipPlayer sessionId={sessionId} startSec={seekSec} />;
  } else if (sourceText) {
    label = t('study.source.fromSource');
    view = () => <SourceTextSnippet text={sourceText} />;
  } else return null;

  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        className={styles.toggle}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Icon name={icon} />
        {label}
      </Button>
      {isOpen && (
        <div ref={opened} className={styles.opened}>
          {view()}
        </div>
      )}
    </>
  );
}

export function SourceTextSnippet({ text }: { text: string }) {
  return <div className={styles.text}>{text}</div>;
}
