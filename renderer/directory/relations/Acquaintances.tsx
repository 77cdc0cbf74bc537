import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '../../ui/cn';
import { Icon } from '../../ui/Icon';
import directory from '../directory.module.css';
import { Face } from '../Portrait';
import styles from './relations.module.css';

/** More of them would push away what stands below. */
const MOST_AT_FIRST = 24;

/** A heading that opens and closes the people below it. Nothing at all when there are none. */
export function Fold({
  label,
  count,
  startsOpen,
  children,
}: {
  label: string;
  count: number;
  startsOpen: boolean;
  children: ReactNode;
}) {
  const [isOpen, setIsOpen] = useState(startsOpen && count <= MOST_AT_FIRST);
  if (count === 0) return null;
  return (
    <div>
      <button
        type="button"
        className={styles.fold}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Icon name="chevron-right" />
        {label} <span>{count}</span>
      </button>
      {isOpen && <ul className={styles.acquaintances}>{children}</ul>}
    </div>
  );
}

/** Somebody met in a meeting, with a short fact beside the name. */
export function Acquaintance({
  name,
  photo,
  fact,
  onOpen,
  onLink,
}: {
  name: string;
  photo?: string;
  fact: string;
  onOpen: () => void;
  /** Absent when they are linked already. */
  onLink?: () => void;
}) {
  const { t } = useTranslation();
  return (
    <li>
      <button type="button" className="person" onClick={onOpen}>
        <Face name={name} picture={photo} />
        {name} <small>{fact}</small>
      </button>
      {onLink && (
        <button
          type="button"
          className={cn(directory.onHover, styles.link)}
          title={t('relations.linkAsRelation')}
          aria-label={`${t('relations.linkAsRelation')}: ${name}`}
          onClick={onLink}
        >
          <Icon name="plus" />
        </button>
      )}
    </li>
  );
}
