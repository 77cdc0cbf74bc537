import { type KeyboardEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GraphNode } from '../../shared/contracts/folders';
import { rowAfterKey } from '../ui/rowKeys';
import styles from './graph.module.css';

/** The nodes for the keyboard and for screen readers, which find nothing in a drawing. It shows while it has the focus. */
export function NodeList({
  nodes,
  selectedId,
  expanded,
  onChoose,
}: {
  nodes: GraphNode[];
  selectedId: string | undefined;
  /** The ids of sessions. */
  expanded: ReadonlySet<string>;
  onChoose: (node: GraphNode) => void;
}) {
  const { t } = useTranslation();
  const list = useRef<HTMLUListElement>(null);
  const [currentId, setCurrentId] = useState<string | null>(null);
  const current = Math.max(
    0,
    nodes.findIndex(({ id }) => id === currentId),
  );
  const move = (event: KeyboardEvent) => {
    const next = rowAfterKey(event.key, current, nodes.length);
    if (next === null) return;
    event.preventDefault();
    list.current?.querySelectorAll('button')[next]?.focus();
  };
  return (
    <ul ref={list} className={styles.nodes} aria-label={t('folder.graph')} onKeyDown={move}>
      {nodes.map((node, index) => {
        const { id, kind, label, sessionIds } = node;
        const isSession = kind === 'session';
        return (
          <li key={id}>
            <button
              type="button"
              className={styles.line}
              tabIndex={index === current ? 0 : -1}
              aria-current={id === selectedId}
              aria-expanded={isSession ? expanded.has(sessionIds[0] ?? '') : undefined}
              onFocus={() => setCurrentId(id)}
              onClick={() => onChoose(node)}
            >
              {isSession ? <b>{label}</b> : label}
            </button>
          </li>
        );
      })}
    </ul>
  );
}
