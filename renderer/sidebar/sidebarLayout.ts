import { readStored, writeStored } from '../data/storage';

export const DEFAULT_SIDEBAR_WIDTH = 320;
export const MIN_SIDEBAR_WIDTH = 260;
export const MAX_SIDEBAR_WIDTH = 520;
export const COLLAPSED_SIDEBAR_WIDTH = 68;

export const MIN_FRAC = 0.15;
export const MAX_FRAC = 0.85;
const DEFAULT_BOTTOM_FRAC = 0.4;

const SIDEBAR_COLLAPSED_KEY = 'orbelo.sidebar.collapsed';
const SIDEBAR_WIDTH_KEY = 'orbelo.sidebar.width';
const SIDEBAR_SPLIT_KEY = 'orbelo.sidebar.split';

export function readSidebarCollapsed(): boolean {
  return readStored(SIDEBAR_COLLAPSED_KEY) === '1';
}

export function writeSidebarCollapsed(collapsed: boolean): void {
  writeStored(SIDEBAR_COLLAPSED_KEY, collapsed ? '1' : '0');
}

export function readSidebarWidth(): number {
  const width = Number.parseFloat(readStored(SIDEBAR_WIDTH_KEY) ?? '');
  return Number.isNaN(width) ? DEFAULT_SIDEBAR_WIDTH : clampSidebarWidth(width);
}

export function writeSidebarWidth(width: number): void {
  writeStored(SIDEBAR_WIDTH_KEY, String(width));
}

export function clampSidebarWidth(width: number): number {
  return Math.min(MAX_SIDEBAR_WIDTH, Math.max(MIN_SIDEBAR_WIDTH, Math.round(width)));
}

/** The lower pane's share of the sidebar. */
export function readBottomFrac(): number {
  const share = Number.parseFloat(readStored(SIDEBAR_SPLIT_KEY) ?? '');
  return share >= MIN_FRAC && share <= MAX_FRAC ? share : DEFAULT_BOTTOM_FRAC;
}

export function writeBottomFrac(share: number): void {
  writeStored(SIDEBAR_SPLIT_KEY, String(share));
}

export function clampBottomFrac(share: number): number {
  return Math.min(MAX_FRAC, Math.max(MIN_FRAC, share));
}
