interface Result {
  resultKey: string;
}

function wholeCount(value: number): number {
  return Number.isFinite(value) ? Math.max(0, Math.trunc(value)) : 0;
}

/** One page of results in turns of channel, film and series. A turn without a new result ends the list. */
export function mergeProviderLibrarySearchResults<T extends Result>({
  live,
  movie,
  series,
  ...page
}: {
  live: readonly T[];
  movie: readonly T[];
  series: readonly T[];
  offset: number;
  limit: number;
}): T[] {
  const offset = wholeCount(page.offset);
  const end = offset + wholeCount(page.limit);
  const merged = new Map<string, T>();
  for (let turn = 0, before = -1; merged.size < end && merged.size > before; turn++) {
    before = merged.size;
    for (const result of [live[turn], movie[turn], series[turn]]) {
      if (result && !merged.has(result.resultKey)) merged.set(result.resultKey, result);
    }
  }
  return [...merged.values()].slice(offset, end);
}

/** The first list, then what only the second one has. */
export function mergeUniqueLibrarySearchResults<T extends Result>(
  first: readonly T[],
  second: readonly T[],
  limit: number,
): T[] {
  const merged = new Map<string, T>();
  for (const result of [...first, ...second]) {
    if (!merged.has(result.resultKey)) merged.set(result.resultKey, result);
  }
  return [...merged.values()].slice(0, limit);
}
