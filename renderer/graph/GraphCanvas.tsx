import { useEffect, useMemo, useRef, useState } from 'react';
import ForceGraph2D, { type ForceGraphMethods } from 'react-force-graph-2d';
import { HOVER_ACCENT, nodeColor, RELATION_COLOR } from './colors';
import styles from './graph.module.css';
import { relationTooltip, shortLabel } from './graphView';
import {
  COOLDOWN_MS,
  endId,
  type GraphCanvasProps,
  gravity,
  type PlacedLink,
  type PlacedNode,
  useGraphCanvas,
} from './useGraphCanvas';

/** Labels need more room than the dots they belong to. */
const REPULSION = -90;
const LINK_LENGTH = 45;
const HIT_RADIUS = 8;
/** Dots grow with the graph up to here; then only the room between them does, so that few don't become blobs. */
const LARGEST_DOTS_AT = 1.6;
/** A small graph has found its places before it is first drawn; a large one finds them on screen. */
const STEPS_BEFORE = 100;
const NODE_STEPS_BEFORE = 20_000;
/** From this heat on nothing moves visibly. */
const AT_REST = 0.03;
const DIMMED = 0.12;
/** Fainter labels can't be seen. */
const FAINTEST_LABEL = 0.03;
const HALO_PX = 3;
const FONT = 'Commissioner, sans-serif';

/** The graph in the plane. Known nodes keep their places, whatever is shown or hidden. */
export function GraphCanvas(props: GraphCanvasProps) {
  const { links, colorForType, selectedId, onNodeClick } = props;
  const graph = useRef<ForceGraphMethods<PlacedNode, PlacedLink>>(undefined);
  const { frame, size, colors, data, fitOnce } = useGraphCanvas(props, (durationMs, margin, ids) =>
    graph.current?.zoomToFit(durationMs, margin, (node) => !ids || ids.has(String(node.id))),
  );
  const isDrawn = size.width > 0 && colors !== null;
  useEffect(() => {
    if (!isDrawn) return;
    graph.current?.d3Force('charge')?.strength(REPULSION);
    graph.current?.d3Force('link')?.distance(LINK_LENGTH);
    graph.current?.d3Force('center', gravity());
  }, [isDrawn]);
  const [hoverId, setHoverId] = useState<string | null>(null);
  // The graph goes on looking where the pointer was last.
  const isInside = useRef(false);
  const near = useMemo(() => {
    if (hoverId === null) return null;
    const ids = links
      .filter(({ source, target }) => source === hoverId || target === hoverId)
      .flatMap(({ source, target }) => [source, target]);
    return new Set([hoverId, ...ids]);
  }, [links, hoverId]);

  const draw = (node: PlacedNode, context: CanvasRenderingContext2D, zoom: number) => {
    const { x, y, id, kind } = node;
    if (!colors || x === undefined || y === undefined) return;
    const isSession = kind === 'session';
    const isHovered = id === hoverId;
    const isMarked = isHovered || id === selectedId;
    const isDimmed = near !== null && !near.has(id);
    const radius =
      ((isSession ? 4.5 : 2.5 + Math.min(2.5, node.sessionIds.length - 1)) + (isHovered ? 1 : 0)) *
      Math.min(1, LARGEST_DOTS_AT / zoom);

    context.globalAlpha = isDimmed ? DIMMED : 1;
    context.fillStyle = isHovered ? HOVER_ACCENT : nodeColor(node, colors, colorForType);
    context.beginPath();
    if (kind === 'entity') context.rect(x - radius, y - radius, 2 * radius, 2 * radius);
    else context.arc(x, y, radius, 0, 2 * Math.PI);
    context.fill();
    if (isSession || isMarked) {
      context.lineWidth = 1.5 / zoom;
      context.strokeStyle = isMarked ? colors.selectionRing : colors.sessionStroke;
      context.stroke();
    }

    const opacity = labelOpacity(zoom, isMarked, isDimmed);
    if (opacity > FAINTEST_LABEL) {
      context.globalAlpha = opacity;
      const weight = isSession || isHovered ? 500 : 400;
      context.font = `${weight} ${(isSession ? 11 : 10) / zoom}px ${FONT}`;
      context.textAlign = 'center';
      context.textBaseline = 'top';
      const label = shortLabel(node.label);
      const top = y + radius + 2 / zoom;
      context.lineJoin = 'round';
      context.lineWidth = HALO_PX / zoom;
      context.strokeStyle = colors.page;
      context.strokeText(label, x, top);
      context.fillStyle = isSession ? colors.sessionText : colors.conceptText;
      context.fillText(label, x, top);
    }
    context.globalAlpha = 1;
  };

  const isNear = ({ source, target }: PlacedLink) =>
    endId(source) === hoverId || endId(target) === hoverId;
  const linkColor = (link: PlacedLink) => {
    if (hoverId !== null) return isNear(link) ? HOVER_ACCENT : colors!.linkDim;
    return link.relation ? RELATION_COLOR : colors!.link;
  };
  const click = (node: PlacedNode) => {
    const { x, y } = node;
    if (x === undefined || y === undefined || !graph.current) return onNodeClick(node, 'right');
    const isRight = graph.current.graph2ScreenCoords(x, y).x > size.width / 2;
    if (node.kind === 'session') graph.current.centerAt(x, y, 500);
    onNodeClick(node, isRight ? 'left' : 'right');
  };

  return (
    <div
      ref={frame}
      className={styles.frame}
      onPointerEnter={() => {
        isInside.current = true;
      }}
      onPointerLeave={() => {
        isInside.current = false;
        setHoverId(null);
      }}
    >
      {isDrawn && (
        <ForceGraph2D<PlacedNode, PlacedLink>
          ref={graph}
          {...size}
          graphData={data}
          backgroundColor="transparent"
          warmupTicks={Math.min(STEPS_BEFORE, Math.floor(NODE_STEPS_BEFORE / data.nodes.length))}
          d3AlphaMin={AT_REST}
          cooldownTime={COOLDOWN_MS}
          nodeLabel={() => ''}
          nodeCanvasObject={draw}
          nodePointerAreaPaint={({ x = 0, y = 0 }, color, context) => {
            context.fillStyle = color;
            context.beginPath();
            context.arc(x, y, HIT_RADIUS, 0, 2 * Math.PI);
            context.fill();
          }}
          linkColor={linkColor}
          linkWidth={(link) => (hoverId !== null && isNear(link) ? 1.5 : 1)}
          linkLineDash={({ relation }) => (relation ? [3, 2] : null)}
          linkLabel={({ relation }) => relationTooltip(relation)}
          onNodeHover={(node) => setHoverId((isInside.current && node?.id) || null)}
          onNodeClick={click}
          onEngineStop={() => {
            // What is new later stays with its session instead.
            graph.current?.d3Force('center', null);
            for (const node of data.nodes) {
              node.fx = node.x;
              node.fy = node.y;
            }
            fitOnce();
          }}
        />
      )}
    </div>
  );
}

/** Labels come as one draws near. */
function labelOpacity(zoom: number, isMarked: boolean, isDimmed: boolean): number {
  if (isMarked) return 1;
  return isDimmed ? 0.06 : Math.min(1, Math.max(0, (zoom - 0.5) / 0.7));
}
