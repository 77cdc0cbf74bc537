import { type ReactNode, useId } from 'react';
import { cn } from '../ui/cn';
import styles from './choices.module.css';

export interface Option<Value extends string> {
  value: Value;
  title: ReactNode;
  blurb: string;
  /** What the choice looks like. */
  picture?: ReactNode;
  /** Below the blurb. */
  facts?: string;
}

/**
 * One of a few things that need a sentence each, on cards. `look` says how a card begins: with its picture
 * on top or at the left, with a radio button, or with its title.
 */
export function OptionCards<Value extends string>({
  label,
  value,
  options,
  look = 'plain',
  columns = 1,
  onChange,
}: {
  label: string;
  value: Value | null;
  options: Option<Value>[];
  look?: 'poster' | 'picture' | 'radio' | 'plain';
  columns?: 1 | 2 | 3;
  onChange: (value: Value) => void;
}) {
  const name = useId();
  return (
    <div
      className={styles.cards}
      role="radiogroup"
      aria-label={label}
      style={{ '--columns': columns }}
    >
      {options.map((option) => (
        <label key={option.value} className={optionCardClass(look)}>
          <input
            type="radio"
            name={name}
            data-slot={look === 'radio' ? 'checkbox' : undefined}
            className={look === 'radio' ? undefined : styles.unseen}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          {option.picture}
          <b>{option.title}</b>
          <small>{option.blurb}</small>
          {option.facts && <small className={styles.facts}>{option.facts}</small>}
        </label>
      ))}
    </div>
  );
}

function optionCardClass(look: 'poster' | 'picture' | 'radio' | 'plain'): string {
  return cn(styles.card, look === 'picture' && styles.beside, look === 'radio' && styles.radio);
}
