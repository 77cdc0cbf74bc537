import type { ReactNode } from 'react';
import { Icon } from './Icon';

/** An error, where it happened. Only the text is read aloud, not what stands below it. */
export function ErrorLine({ children, below }: { children: ReactNode; below?: ReactNode }) {
  return (
    <div className="error-line">
      <Icon name="alert" />
      <div>
        <span role="alert">{children}</span>
        {below}
      </div>
    </div>
  );
}

/** Something to know before going on, with what can be done about it. */
export function Warning({
  role = 'alert',
  children,
}: {
  role?: 'alert' | 'status';
  children: ReactNode;
}) {
  return (
    <div className="banner" role={role}>
      <Icon name="alert" />
      {children}
    </div>
  );
}

/** An empty list: one sentence, and the button that fills the list. */
export function Empty({ text, children }: { text: string; children?: ReactNode }) {
  return (
    <div className="empty">
      <p>
        <span className="sentence">{text}</span>
      </p>
      {children && <div className="empty-action">{children}</div>}
    </div>
  );
}

/** `part` runs from 0 to 1; null while nobody knows how much there is to do. */
export function Progress({ part, label }: { part: number | null; label: string }) {
  const percent = part === null ? undefined : Math.round(Math.min(1, Math.max(0, part)) * 100);
  return (
    <div
      className="progress"
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
    >
      <span style={{ width: `${percent ?? 100}%` }} />
    </div>
  );
}
