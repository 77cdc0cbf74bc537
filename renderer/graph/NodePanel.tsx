import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderGraph, GraphNode } from '../../shared/contracts/folders';
import { formatMoment } from '../data/format';
import { useNavigate } from '../data/navigation';
import { CardText } from '../parts/CardText';
import { FailureLine } from '../parts/FailureLine';
import { ToolButton } from '../parts/ToolButton';
import { useExplore } from '../parts/useExplore';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import styles from './graph.module.css';
import { relatedTo } from './graphView';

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
  const { label, detail, sessionIds, seekSessionId, atSec } = node;
  const { answer, isBusy, failure, explore } = useExplore(seekSessionId ?? sessionIds[0]);
  const related = relatedTo(graph, node);
  const titleOf = (id: string) =>
    graph.nodes.find((other) => other.id === `session:${id}`)?.label ?? id;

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
          <Button
            variant="outline"
            size="sm"
            disabled={isBusy}
            onClick={() => void explore([label, detail].filter(Boolean).join(': '), 'topic')}
          >
            {t(isBusy ? 'folder.exploring' : 'folder.explore')}
          </Button>
        )}
      </div>
      {Boolean(failure) && <FailureLine of={failure} otherwise="folder.exploreError" />}
      {answer !== null && (
        <div className={styles.answer} role="status">
          <CardText text={answer} />
        </div>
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
