import { type ReactNode, useEffect, useRef } from 'react';
import { keepFocusIn } from '../ui/focus';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icons';
import styles from './MediaPanel.module.css';

/** A tool for a session's sound and pictures; it unfolds when it is needed. */
export function MediaPanel({
  icon,
  title,
  note,
  isOpen,
  onToggle,
  children,
}: {
  icon: IconName;
  title: string;
  note: string;
  isOpen: boolean;
  onToggle: (isOpen: boolean) => void;
  children: ReactNode;
}) {
  const panel = useRef<HTMLElement>(null);
  const head = useRef<HTMLButtonElement>(null);
  useEffect(() => (panel.current ? keepFocusIn(panel.current, head.current) : undefined), []);
  return (
    <section ref={panel} className={styles.panel}>
      <button ref={head} type="button" aria-expanded={isOpen} onClick={() => onToggle(!isOpen)}>
        <Icon name="chevron-right" />
        <Icon name={icon} />
        <b>{title}</b>
        <span>{note}</span>
      </button>
      {isOpen && <div className={styles.body}>{children}</div>}
    </section>
  );
}
