import type { ReactNode } from 'react';

/** What a group of settings is about in the margin, and its controls beside it. */
export function Section({
  title,
  help,
  children,
}: {
  title: string;
  help?: string;
  children: ReactNode;
}) {
  return (
    <section className="settings-section">
      <div>
        <h2>{title}</h2>
        {help && <p className="field-help">{help}</p>}
      </div>
      <div className="settings-controls">{children}</div>
    </section>
  );
}
