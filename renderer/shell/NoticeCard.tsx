import type { TFunction } from 'i18next';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../shared/failures';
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
  /** What went wrong, in the words of the main process. */
  error?: string;
  /** From 0 to 1; null while nobody knows how much there is to do. */
  progress?: number | null;
  main?: NoticeButton;
  /** The way out. */
  other?: NoticeButton;
}

interface NoticeButton {
  text: string;
  press(): void;
}

const LONGEST_REASON = 160;

/** A card in the corner of the window, over any page: what Orbelo offers to fetch, and how far it is. */
export function NoticeCard({ notice }: { notice: Notice | null }) {
  const { t } = useTranslation();
  const spoken = useRef(notice);
  if (spoken.current?.kind !== notice?.kind) spoken.current = notice;
  const { mark, title, text, error, progress, main, other } = notice ?? {};
  const reason = error && reasonOf(error, t);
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
        {reason && <p title={error}>{shortened(reason)}</p>}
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

function reasonOf(error: string, t: TFunction): string {
  const { sentence, details } = explain(error);
  const isInTitle = ['offline', 'download-damaged'].includes(codeOf(error) ?? '');
  return sentence && !isInTitle ? t(sentence) : details;
}

function shortened(text: string): string {
  return text.length > LONGEST_REASON ? `${text.slice(0, LONGEST_REASON)}…` : text;
}
