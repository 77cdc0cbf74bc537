import { useEffect, useState } from 'react';
import type { SessionListItem } from '../../shared/records';
import { readStored, writeStored } from '../data/storage';

export const DATE_FILTERS = ['month', 'quarter', 'year', 'all'] as const;
export type DateFilter = (typeof DATE_FILTERS)[number];

const DAY_MS = 86_400_000;
const DAYS: Record<DateFilter, number> = {
  month: 30,
  quarter: 90,
  year: 365,
  all: Number.POSITIVE_INFINITY,
};

export function withinDates(items: SessionListItem[], filter: DateFilter): SessionListItem[] {
  if (filter === 'all') return items;
  const since = Date.now() - DAYS[filter] * DAY_MS;
  return items.filter(({ session }) => Date.parse(session.startedAt) >= since);
}

/** Follows the user from folder to folder, and is there again after a restart. */
export function useDateFilter() {
  return useRemembered('folderDateFilter', DATE_FILTERS, 'year');
}

export const LAYOUTS = ['flat', 'grouped'] as const;
export type Layout = (typeof LAYOUTS)[number];

export function useLayoutChoice() {
  return useRemembered('folderRecentLayout', LAYOUTS, 'flat');
}

function useRemembered<T extends string>(key: string, choices: readonly T[], otherwise: T) {
  const [value, setValue] = useState(
    () => choices.find((choice) => choice === readStored(key)) ?? otherwise,
  );
  useEffect(() => writeStored(key, value), [key, value]);
  return [value, setValue] as const;
}
