import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderGraph, GraphNode } from '../../shared/contracts/folders';
import { invoke } from '../data/bridge';
import { formatMoment } from '../data/format';
import { useNavigate } from '../data/navigation';
import { useAiStatus } from '../parts/AiStatus';
import { FailureLine } from '../parts/FailureLine';
import { ToolButton } from '../parts/ToolButton';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import styles from './graph.module.css';
import { relatedTo } from './graphView';

const MOST_TEXT = 2048;

/** What there is to know of a concept or an entity. Give it a `key` for each node. */
export function NodePanel({
  node,
  graph,
  side,
  facet,
  onSelect,
  onClose,
}: {
  node: GraphNode;
  graph: FolderGraph;
  side: 'left' | 'right';
  /** What kind of thing it is. */
  facet: ReactNode;
  onSelect: (node: GraphNode) => void;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { openSession } = useNavigate();
  const { requireAi, reportError } = useAiStatus();
  const [answer, setAnswer] = useState<string | null>(null);
  const [isExploring, setIsExploring] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);
  const { label, detail, sessionIds, seekSessionId, atSec } = node;
  const sessionId = seekSessionId ?? sessionIds[0];
  const related = relatedTo(graph, node);
  const titleOf = (id: string) =>
    graph.nodes.find((other) => other.id === `session:${id}`)?.label ?? id;

  const explore = async () => {
    if (!sessionId || !(await requireAi())) return;
    const text = [label, detail].filter(Boolean).join(': ').slice(0, MOST_TEXT);
    setFailure(null);
    setIsExploring(true);
    try {
      setAnswer((await invoke('study:exploreItem', { sessionId, text, kind: 'topic' })).answer);
    } catch (error) {
      if (!reportError(error)) setFailure(error);
    }
    setIsExploring(false);
  };

  return (
    <aside className={styles.panel} data-side={side} aria-label={label}>
      <header>
        <h2>{label}</h2>
        <ToolButton icon="x" title={t('common.close')} onClick={onClose} />
      </header>
      <p className={styles.facet}>{facet}</p>
      {detail && <p className={styles.said}>{detail}</p>}
      <div className={styles.actions}>
        {seekSessionId && atSec !== undefined && (
          <Button
            variant="neutral"
            size="sm"
            title={t('folder.jumpToSource')}
            onClick={() => openSession(seekSessionId, atSec)}
          >
            <Icon name="play" />
            {formatMoment(atSec)}
          </Button>
        )}
        {answer === null && (
          <Button variant="outline" size="sm" disabled={isExploring} onClick={() => void explore()}>
            {t(isExploring ? 'folder.exploring' : 'folder.explore')}
          </Button>
        )}
      </div>
      {Boolean(failure) && <FailureLine of={failure} otherwise="folder.exploreError" />}
      {answer !== null && (
        <p className={styles.answer} role="status">
          {answer}
        </p>
      )}
      {related.length > 0 && <h3>{t('folder.graphRelated')}</h3>}
      {related.map(({ node: other, relation, isOutgoing }) => (
        <button
          type="button"
          key={`${relation} ${isOutgoing} ${other.id}`}
          className={styles.line}
          title={other.label}
          onClick={() => onSelect(other)}
        >
          <span>
            {isOutgoing ? '→' : '←'} {relation}
          </span>{' '}
          {other.label}
        </button>
      ))}
      <h3>{t('folder.sessionCount', { count: sessionIds.length })}</h3>
      {sessionIds.map((id) => (
        <button
          type="button"
          key={id}
          className={styles.line}
          title={titleOf(id)}
          onClick={() => openSession(id)}
        >
          {titleOf(id)}
        </button>
      ))}
    </aside>
  );
}
