import type { ComponentProps, ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { CardText } from '../../parts/CardText';
import { cn } from '../../ui/cn';
import styles from './card.module.css';

/** The pitch of its lines, or nearly. */
const SCROLL_PX = 64;

/**
 * A card with its two sides. Which one lies up is the caller's: `onFlip` only asks. The `inline` size
 * stands among other things on a page.
 */
export function FlashcardFace({
  front,
  back,
  flipped,
  note,
  source,
  frontMedia,
  backMedia,
  hint,
  size = 'review',
  left = 0,
  onFlip,
  className,
  ...props
}: {
  front: string;
  back: string;
  flipped: boolean;
  note?: string;
  /** Names where the card comes from. */
  source?: string;
  frontMedia?: ReactNode;
  backMedia?: ReactNode;
  /** Stands at the foot of the question, in the review only. */
  hint?: string;
  size?: 'review' | 'inline';
  /** How many cards lie beneath it. */
  left?: number;
  onFlip?: () => void;
} & Pick<ComponentProps<'button'>, 'className' | 'ref'>) {
  const { t } = useTranslation();
  return (
    <button
      type="button"
      data-flip-surface="true"
      aria-live="polite"
      aria-pressed={flipped}
      className={cn(styles.flip, className)}
      data-size={size}
      data-left={Math.min(left, 2)}
      onClick={({ target }) => {
        // A link in its text leads where it says.
        if (!(target as Element).closest('a')) onFlip?.();
      }}
      onKeyDown={({ key, currentTarget }) => {
        const step = { ArrowDown: SCROLL_PX, ArrowUp: -SCROLL_PX }[key];
        const [text] = currentTarget.querySelectorAll('span:not([inert]) > .ruled');
        if (step) text?.scrollBy({ top: step });
      }}
      {...props}
    >
      <span className={styles.stage}>
        <Side isUp={!flipped} className={styles.front}>
          <Eyebrow label={t('session.readings.question')} source={source} />
          <span className={cn('ruled', styles.lined)}>
            <span className={styles.said}>
              <CardText text={front} />
              {frontMedia}
            </span>
          </span>
          {size === 'review' && hint && <span className={styles.hint}>{hint}</span>}
        </Side>
        <Side isUp={flipped} className={styles.back}>
          <Eyebrow label={t('session.readings.answer')} source={source} accent />
          <span className={cn('ruled', styles.lined)}>
            <span className={styles.said}>
              <CardText text={back} />
              {note?.trim() && <span className={styles.note}>{note}</span>}
              {backMedia}
            </span>
          </span>
        </Side>
      </span>
    </button>
  );
}

/** The side that lies down is neither reached by a key nor read out. */
function Side({
  isUp,
  className,
  children,
}: {
  isUp: boolean;
  className: string | undefined;
  children: ReactNode;
}) {
  return (
    <span className={cn(styles.side, className)} inert={!isUp}>
      {children}
    </span>
  );
}

export function Eyebrow({
  label,
  source,
  accent = false,
}: {
  label: string;
  source?: string;
  accent?: boolean;
}) {
  return (
    <span className={styles.head} data-accent={accent || undefined}>
      <span>{label}</span>
      {source && <small title={source}>{source}</small>}
    </span>
  );
}
