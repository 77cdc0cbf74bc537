import { useCallback, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ArtifactTypeColor } from '../../shared/artifactTypes';
import type { GraphNode } from '../../shared/contracts/folders';
import { artifactTypeName, useArtifactTypes } from '../data/artifactTypes';
import { invoke, subscribe } from '../data/bridge';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { ErrorLine } from '../ui/messages';
import { ENTITY_HEX, FALLBACK_NODE_COLOR, PALETTE_HEX } from './colors';
import { GraphCanvas } from './GraphCanvas';
import styles from './graph.module.css';
import { chipKeyOf, chipsOf, entityChipKey, nodesAround, visibleGraph } from './graphView';
import { NodeList } from './NodeList';
import { NodePanel } from './NodePanel';
import { SpaceBoundary, useSpace } from './space';
import type { GraphCanvasProps } from './useGraphCanvas';

/** How a folder's sessions, what they speak of and whom they name hang together. Give it a `key` for each folder. */
export function FolderGraphView({ folderId, onClose }: { folderId: string; onClose: () => void }) {
  const { t } = useTranslation();
  const types = useArtifactTypes();
  const { value: graph, error } = useLoaded(
    folderId,
    () => invoke('folder:graph', { folderId }),
    (readAgain) =>
      subscribe('folder:viewUpdated', (update) => {
        if (update.folderId === folderId && update.view === 'graph') readAgain();
      }),
  );
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set());
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const [selected, setSelected] = useState<GraphNode | null>(null);
  const [panelSide, setPanelSide] = useState<'left' | 'right'>('right');
  const [focusNodeIds, setFocusNodeIds] = useState<string[] | null>(null);
  const { Canvas3D, hasFailed, toggle3D, leave3D } = useSpace();
  const area = useRef<HTMLDivElement>(null);

  const visible = useMemo(
    () => graph && visibleGraph(graph, hidden, expanded),
    [graph, hidden, expanded],
  );
  const colorForType = useCallback(
    (id: string | undefined) => {
      const color = types.find((type) => type.id === id)?.color;
      return color && PALETTE_HEX[color as ArtifactTypeColor];
    },
    [types],
  );
  const handleNodeClick = (node: GraphNode, side: 'left' | 'right') => {
    setPanelSide(side);
    setSelected(node);
    const [sessionId = ''] = node.sessionIds;
    if (node.kind !== 'session' || !graph) return;
    setExpanded(toggled(expanded, sessionId));
    setFocusNodeIds(expanded.has(sessionId) ? null : nodesAround(graph, node));
  };

  const closePanel = () => {
    area.current?.querySelector<HTMLElement>('[aria-current="true"]')?.focus();
    setSelected(null);
  };

  const { typeIds, kinds } = chipsOf(graph ?? { nodes: [], links: [], sessionCount: 0 });
  const chips = [
    ...typeIds.map((id) => ({
      key: id,
      name: artifactTypeName(id, types, t),
      color: colorForType(id) ?? FALLBACK_NODE_COLOR,
      isSquare: false,
    })),
    ...kinds.map((kind) => ({
      key: entityChipKey(kind),
      name: t(`folder.graphEntities.${kind}`),
      color: ENTITY_HEX[kind],
      isSquare: true,
    })),
  ];
  const facet = selected && chips.find(({ key }) => key === chipKeyOf(selected));
  const canvas: GraphCanvasProps | undefined = visible && {
    ...visible,
    colorForType,
    selectedId: selected?.id ?? null,
    focusNodeIds,
    onNodeClick: handleNodeClick,
  };
  return (
    <section className={styles.graph} aria-label={t('folder.graph')}>
      <header className={styles.head}>
        <h2>{t('folder.graph')}</h2>
        {graph && <span>{t('folder.sessionCount', { count: graph.sessionCount })}</span>}
        {chips.map(({ key, name, color, isSquare }) => (
          <button
            type="button"
            key={key}
            className="filter"
            aria-pressed={!hidden.has(key)}
            onClick={() => setHidden(toggled(hidden, key))}
          >
            <ChipName {...{ name, color, isSquare }} />
          </button>
        ))}
        <div className={styles.tools}>
          <Button variant="neutral" size="sm" onClick={() => void toggle3D()}>
            {Canvas3D ? '2D' : '3D'}
          </Button>
          <Button variant="ghost" size="sm" onClick={onClose}>
            {t('common.back')}
          </Button>
        </div>
      </header>
      {hasFailed && <ErrorLine>{t('folder.graphNo3D')}</ErrorLine>}
      {!graph && !error && <p className="page-loading">{t('common.loading')}</p>}
      {!graph && error && <FailureLine of={error} />}
      {graph && canvas && chips.length === 0 && <p className="empty">{t('folder.graphEmpty')}</p>}
      {graph && canvas && chips.length > 0 && (
        <div className={styles.canvas} ref={area}>
          {Canvas3D ? (
            <SpaceBoundary onFailure={leave3D}>
              <Canvas3D {...canvas} />
            </SpaceBoundary>
          ) : (
            <GraphCanvas {...canvas} />
          )}
          <p className={styles.hint}>{t('folder.graphHint')}</p>
          <NodeList
            nodes={canvas.nodes}
            selectedId={selected?.id}
            expanded={expanded}
            onChoose={(node) => handleNodeClick(node, 'right')}
          />
          {selected && selected.kind !== 'session' && (
            <NodePanel
              key={selected.id}
              node={selected}
              graph={graph}
              side={panelSide}
              facet={facet && <ChipName {...facet} />}
              onSelect={setSelected}
              onClose={closePanel}
            />
          )}
        </div>
      )}
    </section>
  );
}

/** What a filter puts in or leaves out, with its mark in the graph. */
function ChipName({ name, color, isSquare }: { name: string; color: string; isSquare: boolean }) {
  return (
    <>
      <span className={cn('pen', isSquare && styles.square)} style={{ background: color }} />
      {name}
    </>
  );
}

function toggled(keys: ReadonlySet<string>, key: string): ReadonlySet<string> {
  const next = new Set(keys);
  if (!next.delete(key)) next.add(key);
  return next;
}
