import type { KeyboardEventHandler, ReactNode } from 'react';
import { Dialog, DialogContent, DialogTitle } from '../ui/Dialog';
import styles from './Desk.module.css';

/**
 * A cleared desk over the whole window, for whoever studies: only what is asked and what answers it
 * remain. `aside` stands beside the title, `below` under both.
 */
export function Desk({
  title,
  aside,
  below,
  onClose,
  onKeyDown,
  children,
}: {
  title: ReactNode;
  aside?: ReactNode;
  below?: ReactNode;
  onClose: () => void;
  onKeyDown?: KeyboardEventHandler;
  children: ReactNode;
}) {
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className={styles.desk} aria-describedby={undefined} onKeyDown={onKeyDown}>
        <div className={styles.panel}>
          <header className={styles.head}>
            <DialogTitle className={styles.title}>{title}</DialogTitle>
            {aside}
            {below && <div className={styles.below}>{below}</div>}
          </header>
          {children}
        </div>
      </DialogContent>
    </Dialog>
  );
}

/** Stays in sight below what scrolls. */
export function DeskFoot({ children }: { children: ReactNode }) {
  return <footer className={styles.foot}>{children}</footer>;
}
