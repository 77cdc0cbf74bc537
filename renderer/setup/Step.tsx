import { type ReactNode, useEffect, useId, useRef } from 'react';
import styles from './setup.module.css';

/** One question. Its heading takes the focus, so that keyboard and screen reader follow the wizard on. */
export function Step({
  title,
  help,
  before,
  children,
}: {
  title: string;
  help: string;
  /** What stands above the question. */
  before?: ReactNode;
  children: ReactNode;
}) {
  const titleId = useId();
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    // Nobody needs to be shown the place before the first key or press.
    const isUnderWay = navigator.userActivation.hasBeenActive;
    heading.current?.focus(isUnderWay ? {} : { focusVisible: false });
  }, []);
  return (
    <section className={styles.step} aria-labelledby={titleId}>
      {before}
      <h2 id={titleId} ref={heading} tabIndex={-1}>
        {title}
      </h2>
      <p className={styles.help}>{help}</p>
      {children}
    </section>
  );
}
