import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import styles from './CopyButton.module.css';
import { ToolButton } from './ToolButton';
import { ToolRow } from './ToolRow';

const COPIED_SHOWN_MS = 1200;

/** Copies a text that is made when it is asked for. Large it is a row with its name, else an icon. */
export function CopyButton({
  getText,
  label,
  title,
  size,
}: {
  getText: () => string;
  label?: string;
  title?: string;
  size?: 'lg';
}) {
  const { t } = useTranslation();
  const [isCopied, setIsCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const copy = async () => {
    const text = getText().trim();
    if (!text) return;
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      // The button then doesn't say that it was copied.
      return;
    }
    setIsCopied(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setIsCopied(false), COPIED_SHOWN_MS);
  };
  const shared = {
    title: title ?? t('session.export.copyToClipboard'),
    onClick: (event: React.MouseEvent) => {
      event.stopPropagation();
      void copy();
    },
  };
  if (size !== 'lg') {
    return (
      <ToolButton
        icon={isCopied ? 'check' : 'copy'}
        iconClass={isCopied ? styles.copied : undefined}
        {...shared}
      />
    );
  }
  return (
    <ToolRow
      icon={isCopied ? 'check' : 'copy'}
      {...(isCopied && { iconClass: styles.copied })}
      {...shared}
    >
      {isCopied ? t('common.copied') : (label ?? t('common.copy'))}
    </ToolRow>
  );
}
