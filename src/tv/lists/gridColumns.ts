const atLeast = (least: number, value: number, otherwise: number) =>
  Math.max(least, Number.isFinite(value) ? value : otherwise);

/** How many tiles stand side by side; one at least, however narrow the place. */
export function getTvGridColumnCount(options: {
  availableWidth: number;
  tileWidth: number;
  gap: number;
  maxColumns?: number;
}): number {
  const { maxColumns = Number.POSITIVE_INFINITY } = options;
  const gap = atLeast(0, options.gap, 0);
  const pitch = atLeast(1, options.tileWidth, 1) + gap;
  const count = Math.floor((atLeast(0, options.availableWidth, 0) + gap) / pitch);
  return Math.max(1, Number.isFinite(maxColumns) ? Math.min(count, Math.floor(maxColumns)) : count);
}

/** The width of one row of the grid. */
export function getTvGridContentWidth(columns: number, tileWidth: number, gap: number): number {
  const count = Math.floor(atLeast(1, columns, 1));
  return count * atLeast(1, tileWidth, 1) + (count - 1) * atLeast(0, gap, 0);
}
