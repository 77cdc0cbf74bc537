import type { TFunction } from 'i18next';
import { useRef } from 'react';
import { codeOf } from '../../shared/failures';
import type { TextKey } from '../../shared/translations';
import { explain } from '../data/failures';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import { Progress } from '../ui/messages';
import styles from './notices.module.css';

export interface Notice {
  /** It is read aloud once for each kind, however often its figures change. */
  kind: string;
  mark?: 'check' | 'alert';
  title: string;
  text?: string;
  /** What went wrong, in the program's own words. */
  error?: string;
  /** From 0 to 1; null while nobody knows how much there is to do. */
  progress?: number | null;
  main?: NoticeButton;
  /** The way out. */
  other?: NoticeButton;
}

/**
 * What a card says of a failure: a sentence of its own where there is one, else `otherwise`, which speaks
 * of the connection.
 */
export function failureNotice(
  error: string,
  otherwise: TextKey,
  t: TFunction,
): Pick<Notice, 'mark' | 'title' | 'error'> {
  const { sentence } = explain(error);
  const title = t(sentence && codeOf(error) !== 'offline' ? sentence : otherwise);
  return { mark: 'alert', title, ...(!sentence && { error }) };
}

interface NoticeButton {
  text: string;
  press(): void;
}

const LONGEST_REASON = 160;

/** A card in the corner of the window, over any page: what Orbelo offers to fetch, and how far it is. */
export function NoticeCard({ notice }: { notice: Notice | null }) {
  const spoken = useRef(notice);
  if (spoken.current?.kind !== notice?.kind) spoken.current = notice;
  const { mark, title, text, error, progress, main, other } = notice ?? {};
  // Only what changes in a region that was there before is read aloud, so an empty one stays.
  return (
    <section className={notice ? cn('toast', styles.card) : styles.none} data-mark={mark}>
      <div role="status">
        {notice && (
          <h2>
            {mark && <Icon name={mark} />}
            {progress === undefined ? (
              title
            ) : (
              <>
                <span aria-hidden>{title}</span>
                <span className="visually-hidden">{spoken.current?.title}</span>
              </>
            )}
          </h2>
        )}
        {text && <p>{text}</p>}
        {error && <p title={error}>{shortened(error)}</p>}
      </div>
      {title && progress !== undefined && <Progress part={progress} label={title} />}
      {(main || other) && (
        <footer>
          {main && (
            <Button key={main.text} size="sm" onClick={main.press}>
              {main.text}
            </Button>
          )}
          {other && (
            <Button key={other.text} variant="ghost" size="sm" onClick={other.press}>
              {other.text}
            </Button>
          )}
        </footer>
      )}
    </section>
  );
}

function shortened(text: string): string {
  return text.length > LONGEST_REASON ? `${text.slice(0, LONGEST_REASON)}…` : text;
}
