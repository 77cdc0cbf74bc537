import { useEffect, useRef } from 'react';
import ForceGraph3D, { type ForceGraphMethods } from 'react-force-graph-3d';
import SpriteText from 'three-spritetext';
import { HOVER_ACCENT, nodeColor } from './colors';
import styles from './graph.module.css';
import { relationTooltip, shortLabel } from './graphView';
import {
  COOLDOWN_MS,
  type GraphCanvasProps,
  gravity,
  type PlacedLink,
  type PlacedNode,
  useGraphCanvas,
} from './useGraphCanvas';

const LABEL_BELOW = 6;
/** Small enough for the labels to stand below the balls, not in them. */
const BALL_SIZE = 2.4;

/** The graph in space. */
export function GraphCanvas3D(props: GraphCanvasProps) {
  const { colorForType, selectedId, onNodeClick } = props;
  const graph = useRef<ForceGraphMethods<PlacedNode, PlacedLink>>(undefined);
  const { frame, size, colors, data, fitOnce } = useGraphCanvas(props, (durationMs, margin, ids) =>
    graph.current?.zoomToFit(durationMs, margin, (node) => !ids || ids.has(String(node.id))),
  );
  const isDrawn = size.width > 0 && colors !== null;
  useEffect(() => {
    if (isDrawn) graph.current?.d3Force('center', gravity());
  }, [isDrawn]);
  const label = (node: PlacedNode) => {
    const isSession = node.kind === 'session';
    const sprite = new SpriteText(shortLabel(node.label), isSession ? 3.2 : 2.4);
    const color = isSession ? colors!.sessionText : colors!.conceptText;
    sprite.color = node.id === selectedId ? colors!.selectionRing : color;
    // The types of the drawing library below aren't installed.
    const { position } = sprite as unknown as { position: { set(...at: number[]): void } };
    position.set(0, -LABEL_BELOW, 0);
    return sprite;
  };
  const click = (node: PlacedNode) => {
    const { x, y, z = 0 } = node;
    if (x === undefined || y === undefined || !graph.current) return onNodeClick(node, 'right');
    const isRight = graph.current.graph2ScreenCoords(x, y, z).x > size.width / 2;
    onNodeClick(node, isRight ? 'left' : 'right');
  };
  return (
    <div ref={frame} className={styles.frame}>
      {isDrawn && (
        <ForceGraph3D<PlacedNode, PlacedLink>
          ref={graph}
          {...size}
          graphData={data}
          backgroundColor="rgba(0,0,0,0)"
          showNavInfo={false}
          cooldownTime={COOLDOWN_MS}
          nodeLabel={() => ''}
          nodeRelSize={BALL_SIZE}
          nodeVal={({ kind, sessionIds }) =>
            kind === 'session' ? 5 : 1.5 + Math.min(3, sessionIds.length - 1)
          }
          nodeColor={(node) => nodeColor(node, colors, colorForType)}
          nodeThreeObject={label}
          nodeThreeObjectExtend
          linkColor={({ relation }) => (relation ? HOVER_ACCENT : colors.link)}
          linkWidth={({ relation }) => (relation ? 1 : 0.4)}
          linkOpacity={0.35}
          linkLabel={({ relation }) => relationTooltip(relation)}
          onNodeClick={click}
          onEngineStop={fitOnce}
        />
      )}
    </div>
  );
}
