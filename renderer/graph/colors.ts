import type { ArtifactTypeColor } from '../../shared/artifactTypes';
import type { GraphNode } from '../../shared/contracts/folders';
import type { EntityKind } from '../../shared/relations';

export const PALETTE_HEX: Record<ArtifactTypeColor, string> = {
  sky: '#38bdf8',
  amber: '#fbbf24',
  emerald: '#34d399',
  violet: '#a78bfa',
  rose: '#fb7185',
  cyan: '#22d3ee',
  indigo: '#818cf8',
};
export const ENTITY_HEX: Record<EntityKind, string> = {
  person: '#f472b6',
  organisation: '#34d399',
  project: '#fb923c',
};
export const FALLBACK_NODE_COLOR = '#737373';
export const HOVER_ACCENT = '#818cf8';
export const RELATION_COLOR = 'rgba(129,140,248,0.55)';

/** A canvas can't be styled, so it takes its colours from the page's values. */
export interface GraphThemeColors {
  page: string;
  sessionFill: string;
  sessionStroke: string;
  sessionText: string;
  conceptText: string;
  link: string;
  linkDim: string;
  selectionRing: string;
}

export function readGraphThemeColors(element: Element): GraphThemeColors {
  const style = getComputedStyle(element);
  const read = (name: string, otherwise: string) =>
    style.getPropertyValue(name).trim() || otherwise;
  const neutral = read('--color-neutral-500', '#737373');
  return {
    page: read('--app-surface', '#1b1817'),
    sessionFill: read('--color-neutral-800', '#262626'),
    sessionStroke: read('--color-neutral-400', '#a3a3a3'),
    sessionText: read('--color-neutral-300', '#d4d4d4'),
    conceptText: neutral,
    link: seeThrough(neutral, '59'),
    linkDim: seeThrough(neutral, '12'),
    selectionRing: read('--color-neutral-50', '#fafafa'),
  };
}

/** `alpha` as two hexadecimal digits. A canvas brings every way to write a colour into one. */
function seeThrough(color: string, alpha: string): string {
  const context = document.createElement('canvas').getContext('2d')!;
  context.fillStyle = color;
  return /^#[0-9a-f]{6}$/.test(context.fillStyle) ? context.fillStyle + alpha : color;
}

export type ColorForType = (artifactTypeId: string | undefined) => string | undefined;

export function nodeColor(
  { kind, entityKind = 'person', artifactTypeId }: GraphNode,
  { sessionFill }: GraphThemeColors,
  colorForType: ColorForType,
): string {
  if (kind === 'session') return sessionFill;
  if (kind === 'entity') return ENTITY_HEX[entityKind];
  return colorForType(artifactTypeId) ?? FALLBACK_NODE_COLOR;
}
