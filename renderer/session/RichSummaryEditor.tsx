import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useLatest } from '../data/useLatest';
import { openMarkdown } from './markdownEditing';
import styles from './SummaryBlock.module.css';

const PAUSE_MS = 400;

/**
 * Edits a summary as it looks. The text is put in once, so that the caret stays where it is while
 * the changes come back from the page.
 */
export function RichSummaryEditor({
  initialMarkdown,
  onChange,
}: {
  initialMarkdown: string;
  onChange: (markdown: string) => void;
}) {
  const { t } = useTranslation();
  const region = useRef<HTMLDivElement>(null);
  const opened = useRef(initialMarkdown);
  const latest = useLatest(onChange);

  useEffect(() => {
    const root = region.current;
    if (!root) return;
    const read = openMarkdown(root, opened.current);
    let timer: ReturnType<typeof setTimeout> | undefined;
    const passOn = () => {
      if (timer === undefined) return;
      clearTimeout(timer);
      timer = undefined;
      latest.current(read());
    };
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(passOn, PAUSE_MS);
    };
    document.execCommand('defaultParagraphSeparator', false, 'p');
    root.focus();
    root.addEventListener('input', wait);
    root.addEventListener('blur', passOn);
    // Before the page sends off what it has to save.
    window.addEventListener('pagehide', passOn, { capture: true });
    return () => {
      passOn();
      root.removeEventListener('input', wait);
      root.removeEventListener('blur', passOn);
      window.removeEventListener('pagehide', passOn, { capture: true });
    };
  }, [latest]);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a text field can't show a formatted text
    <div
      ref={region}
      className={`prose ${styles.editor}`}
      contentEditable
      role="textbox"
      tabIndex={0}
      aria-multiline
      aria-label={t('session.summaryPanel.editAriaLabel')}
    />
  );
}
