import type { CaptureSource } from '../../../shared/contracts/recording';

/** The picker's sections: a filter narrows the windows, and takes the suggestions back among them. */
export function sourceGroups(
  sources: CaptureSource[],
  filter: string,
  suggestedIds: string[] = [],
) {
  const query = filter.trim().toLowerCase();
  const all = sources.filter(({ kind }) => kind === 'window');
  const suggested = query
    ? []
    : suggestedIds.flatMap((id) => all.filter((window) => window.id === id));
  return {
    screens: sources.filter(({ kind }) => kind === 'screen'),
    suggested,
    windows: all.filter(
      (window) => !suggested.includes(window) && window.name.toLowerCase().includes(query),
    ),
    windowCount: all.length,
    isFiltered: query !== '',
  };
}
