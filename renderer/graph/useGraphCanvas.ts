import { type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import type { GraphLink, GraphNode } from '../../shared/contracts/folders';
import { type ColorForType, type GraphThemeColors, readGraphThemeColors } from './colors';

export interface GraphCanvasProps {
  nodes: GraphNode[];
  links: GraphLink[];
  colorForType: ColorForType;
  selectedId: string | null;
  /** What the view moves to. */
  focusNodeIds: string[] | null;
  /** `side` is where a panel doesn't cover the node. */
  onNodeClick: (node: GraphNode, side: 'left' | 'right') => void;
}

/** A node as the layout moves it. */
export type PlacedNode = GraphNode & {
  x?: number;
  y?: number;
  z?: number;
  vx?: number;
  vy?: number;
  vz?: number;
  fx?: number;
  fy?: number;
};

/** Both ends are ids at first; the layout puts its nodes there. */
export interface PlacedLink {
  source: string | PlacedNode;
  target: string | PlacedNode;
  relation?: string;
}

export function endId(end: string | PlacedNode): string {
  return typeof end === 'string' ? end : end.id;
}

export const COOLDOWN_MS = 4000;
const FOCUS_AFTER_MS = 700;
/** New nodes begin beside what they belong to. */
const NEAR = 12;
const GRAVITY = 0.06;

/** What the flat and the spatial graph share: their size, their colours, and nodes that keep their places. */
export function useGraphCanvas(
  { nodes, links, focusNodeIds }: GraphCanvasProps,
  zoomTo: (durationMs: number, margin: number, ids: ReadonlySet<string> | null) => void,
) {
  const frame = useRef<HTMLDivElement>(null);
  const size = useSize(frame);
  const colors = useThemeColors(frame);

  const [known] = useState(() => new Map<string, PlacedNode>());
  const data = useMemo(() => {
    const placed = nodes.map((node, index) => {
      const copy = known.get(node.id);
      if (copy) return Object.assign(copy, node);
      const fresh: PlacedNode = { ...node, ...placeBeside(node, index, known) };
      known.set(node.id, fresh);
      return fresh;
    });
    return { nodes: placed, links: links.map((link): PlacedLink => ({ ...link })) };
  }, [nodes, links, known]);

  const isFitted = useRef(false);
  const latestZoomTo = useRef(zoomTo);
  latestZoomTo.current = zoomTo;
  useEffect(() => {
    if (!focusNodeIds?.length) return;
    const timer = setTimeout(() => {
      isFitted.current = true;
      latestZoomTo.current(500, 80, new Set(focusNodeIds));
    }, FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [focusNodeIds]);
  /** The whole graph comes into view once, unless the user has gone somewhere already. */
  const fitOnce = () => {
    if (isFitted.current) return;
    isFitted.current = true;
    zoomTo(400, 60, null);
  };
  return { frame, size, colors, data, fitOnce };
}

/** Draws everything to the middle, so that what is tied to nothing doesn't drift out of sight. */
export function gravity() {
  let nodes: PlacedNode[] = [];
  const force = (alpha: number) => {
    for (const node of nodes) {
      node.vx = (node.vx ?? 0) - (node.x ?? 0) * GRAVITY * alpha;
      node.vy = (node.vy ?? 0) - (node.y ?? 0) * GRAVITY * alpha;
      node.vz = (node.vz ?? 0) - (node.z ?? 0) * GRAVITY * alpha;
    }
  };
  force.initialize = (all: PlacedNode[]) => {
    nodes = all;
  };
  return force;
}

function placeBeside(
  { kind, sessionIds }: GraphNode,
  index: number,
  known: ReadonlyMap<string, PlacedNode>,
): Pick<PlacedNode, 'x' | 'y'> {
  const session = kind !== 'session' && known.get(`session:${sessionIds[0]}`);
  if (!session || session.x === undefined || session.y === undefined) return {};
  return { x: session.x + NEAR * Math.cos(index), y: session.y + NEAR * Math.sin(index) };
}

function useSize(frame: RefObject<HTMLDivElement | null>) {
  const [size, setSize] = useState({ width: 0, height: 0 });
  useEffect(() => {
    const element = frame.current!;
    const observer = new ResizeObserver(() =>
      setSize({ width: element.clientWidth, height: element.clientHeight }),
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [frame]);
  return size;
}

function useThemeColors(frame: RefObject<HTMLDivElement | null>): GraphThemeColors | null {
  const [colors, setColors] = useState<GraphThemeColors | null>(null);
  useEffect(() => {
    const read = () => setColors(readGraphThemeColors(frame.current!));
    read();
    const observer = new MutationObserver(read);
    observer.observe(document.documentElement, {
      attributeFilter: ['data-theme', 'data-palette'],
      subtree: true,
    });
    return () => observer.disconnect();
  }, [frame]);
  return colors;
}
